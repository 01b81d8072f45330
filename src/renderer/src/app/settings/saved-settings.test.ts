/*
 * Checks in which order SavedSettings reads and writes, and what it shows in between. It runs
 * against a back end whose replies are held in a queue until a test lets the oldest one go. That
 * lets a test slip changes in between the sending of a save and its reply.
 */
import { expect, test, vi } from "vitest";
import { SavedSettings } from "./saved-settings.ts";

interface Settings {
  audio: { muted: boolean; volume: number };
  voice: { volume: number };
}

/** A back end that answers only when it is told to. */
function createSettings(stored: Settings) {
  // Loads and saves share this queue, in the order in which they were called.
  const answers: (() => void)[] = [];
  const answer = async () => {
    // A save is sent only after some awaited steps, so the queue may still be empty when a test
    // asks for an answer.
    await vi.waitFor(() => expect(answers.length).toBeGreaterThan(0));
    answers.shift()?.();
    // Lets the promise callbacks that follow the reply run before the test looks at the result.
    await new Promise((resolve) => setTimeout(resolve));
  };
  // Works the value out on release, not on the call, so a held save hasn't written anything yet.
  const later = <Value>(value: () => Value) =>
    new Promise<Value>((resolve) => answers.push(() => resolve(value())));
  const load = vi.fn(() => later(() => structuredClone(stored)));
  // Replaces the whole section, as a save that sent only the changed fields would lose the others.
  const save = vi.fn((section: keyof Settings, value: object) =>
    later(() => {
      Object.assign(stored, { [section]: value });
      return structuredClone(stored);
    }),
  );
  const settings = new SavedSettings<Settings>({
    defaults: { audio: { muted: false, volume: 80 }, voice: { volume: 80 } },
    load,
    save: { audio: (value) => save("audio", value), voice: (value) => save("voice", value) },
  });
  return { answer, load, save, settings };
}

test("reads before it writes, so that a change made at once keeps what was stored", async () => {
  const stored: Settings = { audio: { muted: true, volume: 20 }, voice: { volume: 5 } };
  const { answer, save, settings } = createSettings(stored);
  const saved = settings.update("audio", { volume: 30 });
  expect(settings.current.audio.volume).toBe(30);
  expect(save).not.toHaveBeenCalled();
  // The first answer releases the read, the second the save. The change of volume to 30 is laid
  // over the stored muted: true; laid over the defaults, it would have written false.
  await answer();
  await answer();
  expect(await saved).toEqual({ muted: true, volume: 30 });
  expect(stored).toEqual({ audio: { muted: true, volume: 30 }, voice: { volume: 5 } });
});

test("stores nothing while the record can't be read, and says so", async () => {
  const { load, save, settings } = createSettings({ audio: {}, voice: {} } as Settings);
  // Rejects without joining the queue, so no answer is needed.
  load.mockRejectedValueOnce(new Error("locked"));
  await expect(settings.update("audio", { muted: true })).rejects.toThrow("locked");
  expect(save).not.toHaveBeenCalled();
  expect(settings.current.audio.muted).toBe(false);
});

test("a late answer undoes no newer change, and changes that wait go as one", async () => {
  const stored: Settings = { audio: { muted: false, volume: 0 }, voice: { volume: 0 } };
  const { answer, save, settings } = createSettings(stored);
  const loaded = settings.refresh();
  await answer();
  await loaded;
  settings.update("audio", { muted: true });
  // The first save must be on its way, or the volumes would join it and there would be one save
  // instead of two.
  await vi.waitFor(() => expect(save).toHaveBeenCalledOnce());
  for (const volume of [1, 2, 3]) settings.update("audio", { volume });
  await answer();
  // The first reply still carries volume 0, but the waiting 3 lies on top of it.
  expect(settings.current.audio).toEqual({ muted: true, volume: 3 });
  await answer();
  expect(stored.audio).toEqual({ muted: true, volume: 3 });
  expect(save).toHaveBeenCalledTimes(2);
});

test("a failed save takes back its own changes alone", async () => {
  const { answer, save, settings } = createSettings({
    audio: { muted: false, volume: 10 },
    voice: { volume: 0 },
  });
  const loaded = settings.refresh();
  await answer();
  await loaded;
  save.mockRejectedValueOnce(new Error("The disk is full."));
  const failed = settings.update("audio", { muted: true });
  await expect(failed).rejects.toThrow("The disk is full.");
  // Starts from the stored muted: false, since the failed change was dropped and isn't sent again.
  const saved = settings.update("audio", { volume: 11 });
  await answer();
  expect(await saved).toEqual({ muted: false, volume: 11 });
});
