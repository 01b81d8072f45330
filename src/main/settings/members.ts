export type MemberTest = (value: unknown) => boolean;

/** What each member of a stored section must be. */
export type MemberTests<Section> = { [Member in keyof Section]-?: MemberTest };

export const isBoolean: MemberTest = (value) => typeof value === "boolean";
export const isNumber: MemberTest = (value) => typeof value === "number";
export const isText: MemberTest = (value) => typeof value === "string";
export const isTextOrNull: MemberTest = (value) => value === null || typeof value === "string";

export function isOneOf(...values: readonly unknown[]): MemberTest {
  return (value) => values.includes(value);
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** Members named in `optional` may also be absent. */
export function hasMembers<Section>(
  section: unknown,
  tests: MemberTests<Section>,
  optional: readonly (keyof Section)[] = [],
): boolean {
  if (!isRecord(section)) return false;
  return Object.entries<MemberTest>(tests).every(([name, test]) => {
    const value = section[name];
    return test(value) || (value === undefined && optional.includes(name as keyof Section));
  });
}

/** The given section with the default in place of every member that is absent or unsound. */
export function repairMembers<Section extends object>(
  section: unknown,
  tests: MemberTests<Section>,
  defaults: Section,
): Section {
  if (!isRecord(section)) return { ...defaults };
  const repaired: Section = { ...defaults, ...section };
  for (const name of Object.keys(tests) as (keyof Section)[]) {
    if (!tests[name](section[name as string])) repaired[name] = defaults[name];
  }
  return repaired;
}
