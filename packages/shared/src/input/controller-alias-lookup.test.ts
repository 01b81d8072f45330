/*
 * Checks the way from a pad's id to its database entry: by GUID, then by vendor and product, then
 * by a GUID made from its name. The expected values come from the real database, so a change to
 * its entries or their order can change the results here.
 */
import { expect, test } from "vitest";
import {
  createSdlNameGuidCandidates,
  normalizeControllerAliasName,
  resolveControllerAliasEntry,
} from "./index.ts";

const dualShock4 = "0:Wireless Controller (STANDARD GAMEPAD Vendor: 054c Product: 09cc)";

test.each([
  ["its vendor and product", dualShock4, { productId: "09cc", vendorId: "054c" }],
  ["numbers in capitals", "3:Pad (Vendor: 2DC8 Product: 6001)", { name: "8BitDo SN30 Pro" }],
  ["a GUID", "030000005E0400008E02000014010000,Pad", { productId: "028e", version: "0114" }],
  ["its name", "1:idroid:con", { name: "idroidcon Controller", productId: null }],
  [
    "its name when its numbers are empty",
    "idroid:con (STANDARD GAMEPAD Vendor: 0000 Product: 0000)",
    { name: "idroidcon Controller" },
  ],
])("a pad is found by %s", (_, controllerId, expected) => {
  expect(resolveControllerAliasEntry({ controllerId })).toMatchObject(expected);
});

// Numbers that aren't 0000 end the search even when nothing matches: the first pad's name alone
// would be found, as above.
test.each([
  "idroid:con (STANDARD GAMEPAD Vendor: 1234 Product: 5678)",
  "0:No such pad",
  "ffffffffffffffffffffffffffffffff",
  "0:",
])("%s is not in the database", (controllerId) => {
  expect(resolveControllerAliasEntry({ controllerId })).toBeNull();
});

test("the running system's entries come first, then the pad's label, then the order", () => {
  const find = (preferredPlatform: string | null, controllerLabel?: string) =>
    resolveControllerAliasEntry({ controllerId: dualShock4, controllerLabel, preferredPlatform });
  expect(find("Linux")?.platform).toBe("Linux");
  // The label names a Mac entry but can't outweigh the platform.
  expect(find("Linux", "Sony DualShock 4 (V2) V2")?.platform).toBe("Linux");
  // No entry is for BeOS, so all compete and the label decides.
  expect(find("BeOS", "Sony DualShock 4 (V2) V2")?.platform).toBe("Mac OS X");
  // Null, unlike undefined, doesn't bring in the running system.
  expect(find(null)?.platform).toBe("Windows");
});

// "logitech f710" shares two words with the pad's name.
test("of pads that share their numbers the one with the most similar name is meant", () => {
  const controllerId = "0:Logitech Gamepad F710 (Vendor: 046d Product: c219)";
  const entry = resolveControllerAliasEntry({ controllerId, preferredPlatform: "Linux" });
  expect(entry?.name).toBe("Logitech F710");
});

test("a pad's name becomes a GUID of its first 11 bytes", () => {
  expect(createSdlNameGuidCandidates("Pad", "usb")).toEqual(["03000000506164000000000000000000"]);
  // The ä takes two bytes, so only ten characters fit; an unknown transport gives Bluetooth's 05
  // first, then USB's 03.
  expect(createSdlNameGuidCandidates("Pädagogische Konsole", "virtual")).toEqual([
    "0500000050c3a46461676f6769736300",
    "0300000050c3a46461676f6769736300",
  ]);
  expect(createSdlNameGuidCandidates("  ", null)).toEqual([]);
});

test("names meet in one spelling", () => {
  expect(normalizeControllerAliasName("Xbox 360 Controller (XInput STANDARD GAMEPAD)")).toBe(
    "xbox 360 controller",
  );
});
