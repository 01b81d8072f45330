/*
 * Runs GamerTag against a fake service and a real SettingsDialog, so that error texts are read
 * where the user would see them. The cases cover which tag wins on loading, an answer that arrives
 * during typing, texts that are refused before any request, and a claim that fails and is then
 * repeated.
 */
import type { DesktopGamerTagSnapshot } from "@retrovane/shared/netplay";
import { expect, test, vi } from "vitest";
import { GamerTag, gamerTagHint } from "./gamer-tag.ts";
import { SettingsDialog } from "./settings-dialog.ts";

const answer = (gamerTag: string | null): DesktopGamerTagSnapshot => ({
  gamerTag,
  normalizedGamerTag: gamerTag?.toLowerCase() ?? null,
  updatedAt: null,
});

/**
 * The first tag is the one stored on this computer, the second the one the service knows. Saving
 * echoes the tag it was given, as if the service had accepted it.
 */
function createGamerTag(localTag: string | null, claimedTag: string | null) {
  const dialog = new SettingsDialog({
    getAppVersion: async () => "",
    getDesktopServiceConfigurationSnapshot: () => Promise.reject(new Error("gone")),
    showToast: () => {},
  });
  const service = {
    clearDesktopGamerTag: vi.fn(async () => answer(null)),
    getDesktopGamerTag: vi.fn(async () => answer(claimedTag)),
    saveDesktopGamerTag: vi.fn(async ({ gamerTag }: { gamerTag: string }) => answer(gamerTag)),
  };
  const saveLocalTag = vi.fn(async () => {});
  const gamerTag = new GamerTag({
    ...service,
    dialog,
    loadLocalTag: async () => localTag,
    saveLocalTag,
  });
  const readError = () => dialog.store.getState().errorMessage;
  return { ...service, gamerTag, readError, saveLocalTag };
}

// The third column lists the expected calls of saveLocalTag by their arguments: [["Ann"]] is one
// call with "Ann", [[null]] one call that erases the tag, and [] no call, because both sides
// agree.
test.each([
  [null, "Ann", [["Ann"]]],
  ["Ann", "Ann", []],
  ["Ann", null, [[null]]],
])("with %j here and %j at the service, the service counts", async (here, there, stored) => {
  const { gamerTag, saveLocalTag } = createGamerTag(here, there);
  await gamerTag.load();
  expect(gamerTag.store.getState()).toMatchObject({ savedTag: there, text: there ?? "" });
  expect(saveLocalTag.mock.calls).toEqual(stored);
});

test("a late answer leaves what is being typed", async () => {
  const { gamerTag, getDesktopGamerTag } = createGamerTag("Ann", "Ann");
  // A promise runs its executor at once, so this placeholder is replaced before anything calls it.
  let resolve = (_answer: DesktopGamerTagSnapshot) => {};
  const late = new Promise<DesktopGamerTagSnapshot>((settle) => {
    resolve = settle;
  });
  getDesktopGamerTag.mockReturnValueOnce(late);
  const loaded = gamerTag.load();
  // The local tag is shown by now and load() waits for the service. Typing has to come after the
  // start of load(), which resets the mark that protects typed text.
  await vi.waitFor(() => expect(gamerTag.store.getState().isLoaded).toBe(true));
  gamerTag.type("Bet");
  resolve(answer("Cid"));
  await loaded;
  // The answer still updates savedTag; only the text field is left alone.
  expect(gamerTag.store.getState()).toMatchObject({ savedTag: "Cid", text: "Bet" });
});

test("refuses what can't be a tag without asking the service", async () => {
  const { gamerTag, readError, saveDesktopGamerTag } = createGamerTag(null, null);
  // "Jo" is too short and "two words" has a space. "Admin" fits the hint's length and letters, but
  // the validation refuses it as well.
  for (const [text, message] of [
    ["  ", "Enter a gamer tag or clear the current one."],
    ["Jo", gamerTagHint],
    ["two words", gamerTagHint],
    ["Admin", gamerTagHint],
  ] as const) {
    gamerTag.type(text);
    await gamerTag.save();
    expect(readError()).toBe(message);
  }
  expect(saveDesktopGamerTag).not.toHaveBeenCalled();
});

test("claims a tag here and there, and keeps what was typed when it is taken", async () => {
  const { gamerTag, readError, saveDesktopGamerTag, saveLocalTag } = createGamerTag(null, null);
  // Applies to the first request only; the second save() gets the normal answer.
  saveDesktopGamerTag.mockRejectedValueOnce(new Error("That gamer tag is already taken."));
  gamerTag.type(" Ann ");
  await gamerTag.save();
  expect(readError()).toBe("That gamer tag is already taken.");
  expect(gamerTag.store.getState()).toMatchObject({ savedTag: null, text: " Ann " });
  // The text is still " Ann ", and the validation turns it into "Ann" before the claim.
  await gamerTag.save();
  expect(readError()).toBeNull();
  // Exactly one call also proves that the failed claim stored nothing here.
  expect(saveLocalTag).toHaveBeenCalledExactlyOnceWith("Ann");
  expect(gamerTag.store.getState()).toMatchObject({ savedTag: "Ann", text: "Ann" });
});
