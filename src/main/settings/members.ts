export type MemberTest = (value: unknown) => boolean;

/** What each member of a stored section must be. */
export type MemberTests<Section> = { [Member in keyof Section]-?: MemberTest };

export const isBoolean: MemberTest = (value) => typeof value === "boolean";
export const isNumber: MemberTest = (value) => typeof value === "number";
/** No name, address or description is longer; a text of megabytes would slow every later save. */
const longestText = 100_000;

export const isText: MemberTest = (value) =>
  typeof value === "string" && value.length <= longestText;
export const isTextOrNull: MemberTest = (value) => value === null || isText(value);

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
): section is Section {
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

/** For what a page hands over to be stored: says which member is wrong. */
export function requireMembers<Section>(
  what: string,
  section: unknown,
  tests: MemberTests<Section>,
): void {
  if (!isRecord(section)) throw new Error(`${what} can't be stored: there are none.`);
  const wrong = Object.entries<MemberTest>(tests).find(([name, test]) => !test(section[name]));
  if (wrong) throw new Error(`${what} can't be stored: "${wrong[0]}" is wrong.`);
}
