export * from "./service-configuration.ts";
