/** For the `catch` of a file operation, whose own words are no help to a player. */
export function explainMissingFile(message: string): (error: NodeJS.ErrnoException) => never {
  return (error) => {
    throw error.code === "ENOENT" ? new Error(message) : error;
  };
}
