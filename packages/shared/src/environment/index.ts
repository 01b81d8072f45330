const acceptedValues = new Set(["1", "true", "TRUE", "yes", "YES"]);

/** The one reading of every on/off variable. */
export function isEnvironmentFlagOn(value: string | undefined): boolean {
  return value !== undefined && acceptedValues.has(value);
}
