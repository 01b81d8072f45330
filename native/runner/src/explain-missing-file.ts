/** For the `catch` of a file operation, whose own words are no help to a player. */
export function explainMissingFile(what: string): (error: NodeJS.ErrnoException) => never {
  return (error) => {
    throw error.code === "ENOENT" ? new Error(`The ${what} is missing: ${error.path}`) : error;
  };
}
