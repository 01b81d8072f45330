export * from "./chunk-plan.ts";
export * from "./http-client.ts";
export * from "./transfer.ts";
