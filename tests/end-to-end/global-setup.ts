/*
 * Hands the test runner a setup step that calls buildIfNeeded for "chromium".
 */
import { buildIfNeeded } from "../../scripts/build-freshness.ts";

export default () => buildIfNeeded("chromium");
