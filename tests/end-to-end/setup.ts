/*
 * Registers the virtual display's start to run before the tests.
 */
import { beforeAll } from "vitest";
import { startVirtualDisplay } from "../virtual-display.ts";

beforeAll(startVirtualDisplay);
