export * from "./input-channel.ts";
export * from "./lobby-messages.ts";
export * from "./lobby-requests.ts";
export * from "./paths.ts";
export * from "./room-messages.ts";
export * from "./session-descriptor.ts";
