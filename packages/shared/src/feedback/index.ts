export * from "./feedback.ts";
