import type { InputBindingSource } from "@retrovane/shared/input";

/** One control that the mapper asks for. */
export interface MappingTarget<Id extends string = string> {
  id: Id;
  /** What drives it now. */
  inputLabel: string;
  isRequired: boolean;
  label: string;
  prompt: string;
  source?: InputBindingSource | undefined;
}

export interface MappingGroup<Id extends string = string> {
  description: string;
  targets: MappingTarget<Id>[];
  title: string;
}
