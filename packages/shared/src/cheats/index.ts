export * from "./cheat-sets.ts";
