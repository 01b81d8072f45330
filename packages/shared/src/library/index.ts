export * from "./cover-copies.ts";
export * from "./disc-sets.ts";
export * from "./game-metadata.ts";
export * from "./genres.ts";
export * from "./library-game.ts";
export * from "./library-snapshot.ts";
export * from "./metadata-lookup.ts";
export * from "./rom-source.ts";
