/*
 * Runs the benchmarks in tests/bench one after another and prints each one's title and measured
 * values, with the aim where there is one.
 */
import { readdirSync } from "node:fs";
import path from "node:path";
import { pathToFileURL } from "node:url";
import type { Benchmark } from "../tests/bench/benchmark.ts";

// `npm run bench -- library kit` runs only the benchmarks whose file names hold one of the words.
const wanted = process.argv.slice(2);
const folder = path.join(import.meta.dirname, "..", "tests", "bench");
const ending = ".bench.ts";
const names = readdirSync(folder)
  .filter((file) => file.endsWith(ending))
  .map((file) => file.slice(0, -ending.length));
/**
 * Checked before anything runs: a word that fits no name ends the script with code 1, even if
 * other words fit.
 */
const unknown = wanted.filter((word) => !names.some((name) => name.includes(word)));
if (unknown.length > 0) {
  console.error(`No benchmark is called ${unknown.join(", ")}. There are: ${names.join(", ")}.`);
  process.exit(1);
}

for (const name of names) {
  if (wanted.length > 0 && !wanted.some((word) => name.includes(word))) continue;
  const file = path.join(folder, name + ending);
  // On Windows an absolute path with a drive letter is no valid import, but its file URL is.
  const module: { default: Benchmark } = await import(pathToFileURL(file).href);
  const benchmark = module.default;
  console.log(`\n${benchmark.title}`);
  for (const { label, value, aim } of await benchmark.run()) {
    console.log(`  ${label}: ${value}${aim ? `  (aim: ${aim})` : ""}`);
  }
}
