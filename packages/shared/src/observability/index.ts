export * from "./crash-report-configuration.ts";
export * from "./preload-issue-report.ts";
