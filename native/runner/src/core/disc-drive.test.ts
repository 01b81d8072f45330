/*
 * Builds a disc drive in native memory out of JavaScript callbacks and works it through
 * `DiscDrive`. The callbacks share `ejected` and `current`, so a change made by `insert` shows in
 * the next snapshot.
 */
import koffi from "koffi";
import { expect, test } from "vitest";
import { discCalls, LabelledDiscControl } from "./core-interface.ts";
import { DiscDrive } from "./disc-drive.ts";
import { type Pointer, writeMemory } from "./native-memory.ts";

test("lists a game's discs and changes them only while the drive is open", () => {
  let ejected = false;
  let current = 0;
  const giveText = (text: string) => (_index: number, target: Pointer) => {
    writeMemory(target, Buffer.from(`${text}\0`));
    return true;
  };
  const drive: Partial<Record<keyof typeof discCalls, (...values: never[]) => unknown>> = {
    countImages: () => 2,
    getIndex: () => current,
    // Only the first disc has a label, so the second falls back to "Disc 2".
    getLabel: (index: number, target: Pointer) => index === 0 && giveText("Début")(index, target),
    getPath: giveText("/game.bin"),
    isEjected: () => ejected,
    setEjected: (isOpen: boolean) => {
      ejected = isOpen;
      return true;
    },
    // Refuses while closed, so `insert(1)` succeeds only if it opens the drive first.
    setIndex: (index: number) => {
      if (ejected) current = index;
      return ejected;
    },
  };
  const addresses = Object.entries(drive).map(([name, call]) => [
    name,
    koffi.register(call, koffi.pointer(discCalls[name as keyof typeof discCalls])),
  ]);
  const record = koffi.alloc(LabelledDiscControl, 1) as Pointer;
  // Calls that the drive lacks, such as `addImage`, are filled in as null, so each field of the
  // record has a value.
  koffi.encode(record, LabelledDiscControl, {
    ...Object.fromEntries(Object.keys(discCalls).map((name) => [name, null])),
    ...Object.fromEntries(addresses),
  });

  const discs = new DiscDrive(record, true);
  discs.insert(1);
  expect(discs.getSnapshot()).toEqual({
    currentImageIndex: 1,
    ejected: false,
    images: [
      { imageIndex: 0, label: "Début", path: "/game.bin" },
      { imageIndex: 1, label: "Disc 2", path: "/game.bin" },
    ],
    supported: true,
  });
  expect(() => discs.insert(2)).toThrow("no disc 3");
});
