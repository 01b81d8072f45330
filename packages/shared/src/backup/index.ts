export * from "./backup-contents.ts";
export * from "./backup-export.ts";
export * from "./backup-import.ts";
export * from "./backup-progress.ts";
export * from "./cloud-backup.ts";
