/** For whatever a test waits for. Only what hangs may take as long: other programs can keep the machine busy. */
export const longestWaitMs = 60_000;
