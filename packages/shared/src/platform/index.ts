export * from "./core-names.ts";
export * from "./platform-catalog.ts";
export * from "./runtime-platforms.ts";
