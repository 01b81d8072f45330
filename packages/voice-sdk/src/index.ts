export * from "./controls.ts";
export * from "./grant.ts";
export * from "./levels.ts";
export * from "./session.ts";
export * from "./settings.ts";
