export * from "./clips.ts";
export * from "./entry-text-limits.ts";
export * from "./frames.ts";
export * from "./input-state.ts";
export * from "./runner-protocol.ts";
export * from "./runner-status.ts";
export * from "./save-states.ts";
export * from "./screenshots.ts";
