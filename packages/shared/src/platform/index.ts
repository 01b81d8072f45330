export * from "./core-names.ts";
export * from "./core-packages.ts";
export * from "./platform-catalog.ts";
export * from "./platform-traits.ts";
export * from "./runtime-platforms.ts";
