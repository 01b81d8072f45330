export * from "./controls.ts";
export * from "./grant.ts";
export * from "./microphone-test.ts";
export * from "./session.ts";
export * from "./settings.ts";
