export * from "./capture.ts";
export * from "./crash-report-configuration.ts";
export * from "./cut-paths.ts";
export * from "./event-storm-guard.ts";
export * from "./preload-issue-report.ts";
export * from "./report-sanitizer.ts";
