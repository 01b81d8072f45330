export * from "./app-settings.ts";
export * from "./audio-video-settings.ts";
export * from "./core-graphics.ts";
export * from "./game-speed.ts";
export * from "./settings-record.ts";
export * from "./value-sets.ts";
