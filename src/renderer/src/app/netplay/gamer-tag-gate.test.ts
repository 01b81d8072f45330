/*
 * Tests the gate with mocked services and fake timers, from a tag that is already claimed to one
 * that is refused on saving. The local tag is a plain variable that the gate's load and save
 * functions share, so a test can set it beforehand and read it afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { GamerTagGate } from "./gamer-tag-gate.ts";

const intent = { kind: "openLobby" } as const;
const check = vi.fn(async ({ gamerTag }: { gamerTag: string }) => ({
  available: gamerTag !== "TakenTag",
}));
const execute = vi.fn(async () => {});
const save = vi.fn(async ({ gamerTag }: { gamerTag: string }) => ({ gamerTag }));
let claimedTag: string | null;
let localTag: string | null;
let gate: GamerTagGate;

beforeEach(() => {
  vi.useFakeTimers();
  // Forgets the recorded calls but keeps the default implementations, so the call counts of each
  // test start at zero.
  vi.clearAllMocks();
  claimedTag = null;
  localTag = null;
  gate = new GamerTagGate({
    checkDesktopGamerTagAvailability: check,
    executeMultiplayerIntent: execute,
    getDesktopGamerTag: async () => ({ gamerTag: claimedTag }),
    loadLocalTag: async () => localTag,
    saveDesktopGamerTag: save,
    saveLocalTag: async (gamerTag: string) => {
      localTag = gamerTag;
    },
    showToast: () => {},
  } as unknown as ConstructorParameters<typeof GamerTagGate>[0]);
});
afterEach(() => vi.useRealTimers());

test("takes the tag that this installation has claimed before", async () => {
  // This tag has to fail the validation; otherwise the gate would stop at the local one and not
  // ask for the claimed one.
  localTag = "ab"; // from a time with other rules
  claimedTag = "Orchard";
  expect(await gate.requireGamerTagForMultiplayer(intent)).toBe(true);
  expect(localTag).toBe("Orchard");
});

test("asks once the player has stopped typing, refuses a taken tag, and goes on with a free one", async () => {
  expect(await gate.requireGamerTagForMultiplayer(intent)).toBe(false);
  const getKind = () => gate.store.getState().availability.kind;
  gate.type("Admin");
  expect(getKind()).toBe("invalid");
  // Each text cancels the timer of the one before, which is why a single check is expected after
  // the delay.
  for (const text of ["Tak", "Taken", "TakenTag"]) gate.type(text);
  // The async variant also lets promises settle, which the answer of the check needs to reach the
  // store.
  await vi.advanceTimersByTimeAsync(350);
  expect([getKind(), check.mock.calls.length]).toEqual(["taken", 1]);
  gate.type("FreeTag");
  // Saves without waiting for the delay: `save` makes its own check.
  await gate.save();
  expect(localTag).toBe("FreeTag");
  expect(execute).toHaveBeenCalledExactlyOnceWith(intent);
  expect(gate.store.getState().pendingIntent).toBeUndefined();
});

test("a tag that can't be claimed keeps the question open", async () => {
  await gate.requireGamerTagForMultiplayer(intent);
  // The availability check still says yes, so the failure comes from claiming the tag.
  save.mockRejectedValueOnce(new Error("That gamer tag is already taken."));
  gate.type("FreeTag");
  await gate.save();
  expect(gate.store.getState()).toMatchObject({
    availability: { kind: "error", message: "That gamer tag is already taken." },
    pendingIntent: intent,
    saving: false,
  });
  // Closing works because saving is false again, and it drops the intent instead of carrying it
  // out.
  gate.close();
  expect(execute).not.toHaveBeenCalled();
});
