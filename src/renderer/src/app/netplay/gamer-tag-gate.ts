/*
 * Stands between a multiplayer intent and its execution until the player has a valid gamer tag. A
 * valid local tag passes at once, then a tag that the service knows is adopted; failing both, the
 * intent is stored and the question opens. Typing validates at once and checks availability after
 * a pause, while saving checks again, claims the tag, closes the question and carries out the
 * stored intent. Checks are numbered, so that a late answer can't overwrite the state of a newer
 * text.
 */
import {
  type DesktopGamerTagValidation,
  normalizeOptionalDesktopGamerTag,
  validateDesktopGamerTag,
} from "@retrovane/shared/netplay";
import { createStore, type StoreApi } from "zustand/vanilla";
import type { DesktopServices } from "../services/desktop-services.ts";
import { describeGamerTagFailure, gamerTagHint } from "../settings/gamer-tag.ts";
import type { ShowToast } from "../toasts/toast-queue.ts";

/** What the player wants of multiplayer. */
export type MultiplayerIntent =
  { kind: "openLobby" } | { kind: "createLobbyForGame"; libraryGameId: string };

/**
 * Only the kinds that need explaining have a message, so readers must test for it before using it.
 */
export type GamerTagAvailability =
  | { kind: "idle" | "checking" | "available" }
  | { kind: "taken" | "invalid" | "error"; message: string };

interface GamerTagGateState {
  availability: GamerTagAvailability;
  /** What goes on once there is a tag; the question shows as long as something waits. */
  pendingIntent: MultiplayerIntent | undefined;
  saving: boolean;
  text: string;
}

interface GamerTagGateDependencies
  extends Pick<
    DesktopServices,
    "checkDesktopGamerTagAvailability" | "getDesktopGamerTag" | "saveDesktopGamerTag"
  > {
  executeMultiplayerIntent(intent: MultiplayerIntent): Promise<void>;
  loadLocalTag(): Promise<string | null>;
  saveLocalTag(gamerTag: string): Promise<unknown>;
  showToast: ShowToast;
}

const checkDelayMs = 350;
const idle: GamerTagAvailability = { kind: "idle" };
const taken: GamerTagAvailability = {
  kind: "taken",
  message: "That gamer tag is already taken.",
};
/**
 * The state of rest. Setting it whole also clears the text and the availability of the last time.
 */
const closed: GamerTagGateState = {
  availability: idle,
  pendingIntent: undefined,
  saving: false,
  text: "",
};

/** Lets nobody into multiplayer without a name. */
export class GamerTagGate {
  readonly store: StoreApi<GamerTagGateState> = createStore(() => closed);
  readonly #dependencies: GamerTagGateDependencies;
  #checkTimer: ReturnType<typeof setTimeout> | undefined;
  /**
   * Goes up with each text typed, each save and each close that is carried out. A check may write
   * its answer only while its number is still this one.
   */
  #newestCheck = 0;

  constructor(dependencies: GamerTagGateDependencies) {
    this.#dependencies = dependencies;
  }

  /** False when the player is asked for a tag first; the intent follows then by itself. */
  requireGamerTagForMultiplayer = async (intent: MultiplayerIntent): Promise<boolean> => {
    const { getDesktopGamerTag, loadLocalTag, saveLocalTag } = this.#dependencies;
    // The stored tag must pass today's rules; one that doesn't is treated as if there were none.
    if (normalizeOptionalDesktopGamerTag(await loadLocalTag())) return true;
    try {
      const claimed = normalizeOptionalDesktopGamerTag((await getDesktopGamerTag()).gamerTag);
      if (claimed) {
        // Stored locally, so that the next call passes without asking the service.
        await saveLocalTag(claimed.gamerTag);
        return true;
      }
    } catch {
      // The player may choose one, and hears then what is wrong.
    }
    this.store.setState({ ...closed, pendingIntent: intent });
    return false;
  };

  close = (): void => {
    // A save under way can't be taken back, so its intent and text stay until it has ended.
    if (this.store.getState().saving) return;
    this.#stopChecking();
    this.store.setState(closed);
  };

  type = (text: string): void => {
    const validation = validateDesktopGamerTag(text);
    // Must come before the timer is set, for it cancels the previous one and gives the number that
    // this check compares later.
    const check = this.#stopChecking();
    this.store.setState({
      availability: validation.ok ? { kind: "checking" } : describeInvalidTag(validation),
      text,
    });
    if (!validation.ok) return;
    this.#checkTimer = setTimeout(async () => {
      const availability = await this.#checkAvailability(validation.value.gamerTag);
      // Clearing the timer doesn't stop a request that has already gone out. If "Taken" is being
      // checked as check 4 and another letter makes it 5, the answer to 4 is dropped here.
      if (check === this.#newestCheck) this.store.setState({ availability });
    }, checkDelayMs);
  };

  save = async (): Promise<void> => {
    const { text } = this.store.getState();
    const validation = validateDesktopGamerTag(text);
    // The timer of the last text may still be waiting. Without this its check could write its
    // answer in the middle of the save.
    this.#stopChecking();
    if (!validation.ok) {
      this.store.setState({ availability: describeInvalidTag(validation) });
      return;
    }
    this.store.setState({ saving: true });
    // Asked again even if the tag was shown as available, since someone may have claimed it
    // meanwhile and an earlier check may have failed.
    const availability = await this.#checkAvailability(validation.value.gamerTag);
    this.store.setState({ availability });
    try {
      // With any other answer nothing is claimed: its message is in the store already and the
      // question stays open.
      if (availability.kind === "available") await this.#claim(validation.value.gamerTag);
    } catch (error) {
      const message = describeGamerTagFailure(error);
      this.store.setState({ availability: { kind: "error", message } });
    }
    this.store.setState({ saving: false });
  };

  async #claim(wantedTag: string): Promise<void> {
    const { executeMultiplayerIntent, saveDesktopGamerTag, saveLocalTag, showToast } =
      this.#dependencies;
    // The service comes first, so a tag that it refuses isn't stored locally. From here on the tag
    // that it returns counts, not the one that was typed.
    const { gamerTag } = await saveDesktopGamerTag({ gamerTag: wantedTag });
    if (!gamerTag) throw new Error("Gamer tag could not be saved.");
    await saveLocalTag(gamerTag);
    showToast({
      dedupeKey: "desktop-gamer-tag-saved",
      message: `Playing as ${gamerTag}.`,
      title: "Gamer tag saved",
      tone: "success",
    });
    // Has to be read before the next line, which erases it.
    const { pendingIntent } = this.store.getState();
    this.store.setState(closed);
    // Not awaited, so `save` ends without waiting for the lobby.
    if (pendingIntent) executeMultiplayerIntent(pendingIntent);
  }

  async #checkAvailability(gamerTag: string): Promise<GamerTagAvailability> {
    try {
      const { available } = await this.#dependencies.checkDesktopGamerTagAvailability({ gamerTag });
      return available ? { kind: "available" } : taken;
    } catch (error) {
      // The failure becomes a state instead of an exception, so neither caller needs to catch it.
      const message = describeGamerTagFailure(
        error,
        "Gamer tag availability could not be checked.",
      );
      return { kind: "error", message };
    }
  }

  /** What is still on its way counts no longer. Gives the number of the next check. */
  #stopChecking(): number {
    clearTimeout(this.#checkTimer);
    this.#newestCheck += 1;
    return this.#newestCheck;
  }
}

function describeInvalidTag({
  error,
}: Extract<DesktopGamerTagValidation, { ok: false }>): GamerTagAvailability {
  // An empty field is no mistake yet: it goes back to idle, without a message.
  if (error === "empty") return idle;
  const message = error === "reserved" ? "That gamer tag is reserved." : gamerTagHint;
  return { kind: "invalid", message };
}
