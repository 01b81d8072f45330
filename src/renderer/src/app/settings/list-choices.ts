/** The options of a setting. The type check fails where a value has no label. */
export function listChoices<Value extends string>(labels: Readonly<Record<Value, string>>) {
  return Object.entries<string>(labels).map(([value, label]) => ({ label, value: value as Value }));
}
