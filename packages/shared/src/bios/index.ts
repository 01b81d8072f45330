export * from "./bios-manager.ts";
export * from "./bios-requirements.ts";
