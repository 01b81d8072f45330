export * from "./cheat-sets.ts";
export * from "./cheat-types.ts";
