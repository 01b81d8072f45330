import { readdirSync } from "node:fs";
import path from "node:path";
import { pathToFileURL } from "node:url";
import type { Benchmark } from "../tests/bench/benchmark.ts";

// `npm run bench -- library kit` runs only the benchmarks whose file names hold one of the words.
const wanted = process.argv.slice(2);
const folder = path.join(import.meta.dirname, "..", "tests", "bench");
const files = readdirSync(folder)
  .filter((name) => name.endsWith(".bench.ts"))
  .filter((name) => wanted.length === 0 || wanted.some((word) => name.includes(word)));

for (const file of files) {
  const module: { default: Benchmark } = await import(pathToFileURL(path.join(folder, file)).href);
  const benchmark = module.default;
  console.log(`\n${benchmark.title}`);
  for (const { label, value, aim } of await benchmark.run()) {
    console.log(`  ${label}: ${value}${aim ? `  (aim: ${aim})` : ""}`);
  }
}
