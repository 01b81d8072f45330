const debugFlagValues = ["1", "true", "TRUE", "yes", "YES"];
const wordsForOn = ["1", "true", "yes", "on"];

/** For the debug switches of games, pictures and netplay. */
export function isEnvironmentFlagOn(value: string | undefined): boolean {
  return value !== undefined && debugFlagValues.includes(value);
}

/** For those of crash reports and metadata, which take their words in any case. */
export function isWordForOn(value: string | undefined): boolean {
  return value !== undefined && wordsForOn.includes(value.trim().toLowerCase());
}
