/** The options of a setting. Where a value has no label, it doesn't build. */
export function listChoices<Value extends string>(labels: Readonly<Record<Value, string>>) {
  return Object.entries<string>(labels).map(([value, label]) => ({ label, value: value as Value }));
}
