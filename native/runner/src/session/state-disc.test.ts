import { expect, test, vi } from "vitest";
import { addDisc, loadWithDisc } from "./state-disc.ts";

/**
 * The parameter is also the drive's memory: insert() overwrites it, and each snapshot reads it
 * anew.
 */
function createDrive(paths: string[], currentImageIndex = 0) {
  const images = paths.map((path, imageIndex) => ({ imageIndex, label: "", path }));
  return {
    getSnapshot: () => ({ currentImageIndex, ejected: false, images, supported: true }),
    insert: (imageIndex: number) => {
      currentImageIndex = imageIndex;
    },
  };
}

/**
 * The first two differ only by folder, so the file name alone can't tell them apart.
 */
const [one, two, three] = ["/roms/1/disc.gdi", "/roms/2/disc.gdi", "/roms/3/Saga 3.cue"] as const;
const content = Buffer.from("state");
/**
 * Taken with the second disc inserted, as a set's first. The next has the third disc at index 1.
 */
const noted = addDisc(content, createDrive([two, three]));
const notedLast = addDisc(content, createDrive([two, three], 1));
const notedSecond = addDisc(content, createDrive([one, two], 1));
const shared = addDisc(content, createDrive([two, three], 1), { isShared: true });

test.each([
  ["finds its disc among new ones", noted, [one, two, three], two],
  ["finds its disc in another folder", notedLast, ["/a/Saga 3.cue", one], "/a/Saga 3.cue"],
  [
    "goes by the place, too, where all discs have one name",
    notedSecond,
    ["/a/disc.gdi", "/b/disc.gdi"],
    "b",
  ],
  ["takes the place of a disc that has another name now", notedLast, [one, "/roms/3/3.chd"], "3"],
  ["goes by the place alone in a room", shared, [one, three, two], three],
  ["from the time of a single disc finds that", content, [one, three, two], two],
  ["from that time takes any disc if all lie together", content, ["/2/a", "/2/b"], "/2/a"],
])("a state %s", async (_name, state, paths, expected) => {
  const drive = createDrive([...paths]);
  // The checks sit inside the load, so the right disc must be in before it runs, and the state
  // must arrive without its note.
  const load = vi.fn(async (loaded: Buffer) => {
    expect(loaded.toString()).toBe("state");
    expect(paths[drive.getSnapshot().currentImageIndex]).toContain(expected);
  });
  await loadWithDisc(state, drive, "2", load);
  // Without this, a load that was never called would pass, as its checks wouldn't run.
  expect(load).toHaveBeenCalledOnce();
});

test("a state that doesn't load leaves the disc as it was", async () => {
  const drive = createDrive([one, two, three]);
  const load = () => Promise.reject(new Error("It doesn't fit."));
  await expect(loadWithDisc(noted, drive, null, load)).rejects.toThrow("It doesn't fit.");
  // The state's disc is at index 1 here, so 0 means that the drive is back where it began.
  expect(drive.getSnapshot().currentImageIndex).toBe(0);
});

test.each([null, createDrive([one])])("a state of a game on one medium stays as it is", (drive) => {
  // The very same buffer is expected, not an equal one.
  expect(addDisc(content, drive)).toBe(content);
});
