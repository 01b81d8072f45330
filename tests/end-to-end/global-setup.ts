import { buildIfNeeded } from "../../scripts/build-freshness.ts";
import { startVirtualDisplay } from "../virtual-display.ts";

export default async function setUp(): Promise<() => void> {
  await buildIfNeeded("chromium");
  return startVirtualDisplay();
}
