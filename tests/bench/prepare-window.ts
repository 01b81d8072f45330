import { buildIfNeeded } from "../../scripts/build-freshness.ts";
import { startVirtualDisplay } from "../virtual-display.ts";

/** Builds the application, and gives it a screen; gives the step that ends that. */
export async function prepareWindow(): Promise<() => void> {
  await buildIfNeeded("chromium");
  return startVirtualDisplay();
}
