export * from "./keep-if-equal.ts";
