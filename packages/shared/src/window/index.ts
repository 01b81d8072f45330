export * from "./window-state.ts";
