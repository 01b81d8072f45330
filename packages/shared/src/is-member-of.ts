/** A test that accepts exactly the given values. */
export function isMemberOf<Value>(values: readonly Value[]) {
  return (value: unknown): value is Value => (values as readonly unknown[]).includes(value);
}
