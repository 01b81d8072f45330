/**
 * String unions that exist only at compile time; a wrong word here causes no error at run time.
 */
export type ControlSize = "sm" | "md" | "lg";
export type TileSize = "xs" | "sm" | "md" | "lg" | "xl";
export type Shape = "circle" | "square" | "soft";
export type Tone =
  "default" | "violet" | "pink" | "green" | "amber" | "red" | "cyan" | "blue" | "fire";
export type Presence = "online" | "playing" | "idle" | "offline";
