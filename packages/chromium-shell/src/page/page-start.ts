import type { PageStart } from "../protocol/bridge-messages.ts";

/** The shell runs the bridge script inside a function that has this parameter. */
declare const chromiumShell: PageStart;

export const { bridgeAddress, schemes } = chromiumShell;
