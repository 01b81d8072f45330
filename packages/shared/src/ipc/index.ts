export * from "./channels.ts";
export * from "./desktop-api.ts";
export * from "./events.ts";
export * from "./handlers.ts";
export * from "./library-changes.ts";
export * from "./requests.ts";
