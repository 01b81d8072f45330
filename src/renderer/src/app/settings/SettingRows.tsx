/*
 * Builds the labelled rows that settings pages are made of. The rows hold no state: they show the
 * value they are given and report a change, so the owner has to pass the new value back in.
 * ChoiceRow and DeviceSelectRow only prepare options and hand over to SelectRow, which draws the
 * control.
 */
import type { ReactNode } from "react";
import { FormRow, Input, Select, type SelectOption, Toggle } from "../../ui-kit/index.ts";
import { type AudioDeviceOption, systemDefaultDevice } from "./audio-devices.ts";
import { listChoices } from "./list-choices.ts";

interface SettingRowProps<Value> {
  label: string;
  hint?: ReactNode;
  disabled?: boolean;
  value: Value;
  onChange: (value: Value) => void;
}

export function SwitchRow({
  label,
  name = label,
  hint,
  disabled,
  value,
  onChange,
}: SettingRowProps<boolean> & { name?: string }) {
  return (
    <FormRow
      label={label}
      hint={hint}
      control={<Toggle aria-label={name} disabled={disabled} on={value} onChange={onChange} />}
    />
  );
}

export function SelectRow<Value extends string | number>({
  label,
  hint,
  disabled,
  options,
  value,
  onChange,
}: SettingRowProps<Value> & { options: readonly SelectOption<Value>[] }) {
  return (
    <FormRow
      label={label}
      hint={hint}
      control={
        <Select
          aria-label={label}
          disabled={disabled}
          options={options}
          size="md"
          value={value}
          width={210}
          onChange={onChange}
        />
      }
    />
  );
}

/** Offers each value that the setting can have. */
export function ChoiceRow<Value extends string>({
  labels,
  ...row
}: SettingRowProps<Value> & { labels: Readonly<Record<NoInfer<Value>, string>> }) {
  // NoInfer keeps the labels from deciding what Value is. It comes from the other props, so
  // leaving out the label of one possible value is a type error.
  return <SelectRow {...row} options={listChoices<Value>(labels)} />;
}

export function TextRow({
  label,
  hint,
  onChange,
  readOnly,
  value,
}: Omit<SettingRowProps<string>, "onChange"> & {
  /**
   * May be missing for a row that is only read; an edit is then dropped by the optional call.
   */
  onChange?: (value: string) => void;
  readOnly?: boolean;
}) {
  return (
    <FormRow
      label={label}
      hint={hint}
      control={
        <Input
          aria-label={label}
          readOnly={readOnly}
          style={{ width: 320 }}
          value={value}
          onChange={(event) => onChange?.(event.target.value)}
        />
      }
    />
  );
}

export function DeviceSelectRow({
  options,
  onChange,
  ...row
}: Omit<SettingRowProps<string>, "onChange"> & {
  options: readonly AudioDeviceOption[];
  onChange: (deviceId: string, storedLabel: string | null) => void;
}) {
  return (
    <SelectRow
      {...row}
      options={options.map(({ deviceId, label }) => ({ label, value: deviceId }))}
      onChange={(deviceId) => {
        // The select reports only an id, so the label to be stored with it is looked up here. An
        // id that isn't among the options falls back to the system default, whose stored label is
        // null.
        const option = options.find((it) => it.deviceId === deviceId) ?? systemDefaultDevice;
        onChange(option.deviceId, option.storedLabel);
      }}
    />
  );
}
