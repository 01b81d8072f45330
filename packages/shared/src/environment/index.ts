const acceptedValues = new Set(["1", "true", "TRUE", "yes", "YES"]);

/** For the debug switches. Those of crash reports and metadata also take "on", in any case. */
export function isEnvironmentFlagOn(value: string | undefined): boolean {
  return value !== undefined && acceptedValues.has(value);
}
