export * from "./service-configuration.ts";
export * from "./update-check.ts";
