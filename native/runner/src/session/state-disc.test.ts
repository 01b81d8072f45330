import { expect, test, vi } from "vitest";
import { addDisc, loadWithDisc } from "./state-disc.ts";

function createDrive(discCount: number) {
  let currentImageIndex = 0;
  const images = Array.from({ length: discCount }, (_, imageIndex) => ({
    imageIndex,
    label: "",
    path: "",
  }));
  return {
    getSnapshot: () => ({ currentImageIndex, ejected: false, images, supported: true }),
    insert: (imageIndex: number) => {
      currentImageIndex = imageIndex;
    },
  };
}

test("a state made on the second disc finds it in the drive", async () => {
  const drive = createDrive(2);
  drive.insert(1);
  const content = addDisc(Buffer.from("state"), drive);
  drive.insert(0);
  const load = vi.fn(async (state: Buffer) => {
    expect(state.toString()).toBe("state");
    expect(drive.getSnapshot().currentImageIndex).toBe(1);
  });
  await loadWithDisc(content, drive, load);
  expect(load).toHaveBeenCalledOnce();

  drive.insert(0);
  load.mockRejectedValueOnce(new Error("It doesn't fit."));
  await expect(loadWithDisc(content, drive, load)).rejects.toThrow("It doesn't fit.");
  expect(drive.getSnapshot().currentImageIndex).toBe(0);
});

test.each([null, createDrive(1)])("a state of a game on one medium stays as it is", (drive) => {
  expect(addDisc(Buffer.from("state"), drive).toString()).toBe("state");
});
