export * from "./app-settings.ts";
export * from "./audio-video-settings.ts";
export * from "./core-graphics.ts";
export * from "./game-speed.ts";
export * from "./setting-choices.ts";
export * from "./settings-record.ts";
