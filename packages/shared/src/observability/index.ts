export * from "./crash-report-configuration.ts";
export * from "./cut-paths.ts";
export * from "./preload-issue-report.ts";
