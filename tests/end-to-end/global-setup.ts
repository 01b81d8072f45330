import { buildIfNeeded } from "../../scripts/build-freshness.ts";
import { findCoreBundleDirectory } from "../../scripts/system-tools.ts";
import { startVirtualDisplay } from "../virtual-display.ts";

export default async function setUp(): Promise<() => void> {
  await buildIfNeeded("chromium");
  process.env.RETROVANE_CORE_BUNDLE_DIR = findCoreBundleDirectory() ?? "";
  return startVirtualDisplay();
}
