/*
 * Samples keyboard and pads on a timer and turns each sample into menu actions, shortcuts, macros
 * and the state sent to the emulator. Key events only queue changes or run keyboard shortcuts; the
 * tick consumes the queue, follows the menu button, steers the menu and then sends gameplay, in
 * that order. What must outlive a restart, such as held keys, seats and gates, sits in the session
 * object handed in, while the reader and the timer belong to one loop.
 */
import {
  composeRuntimeInputMappingProfile,
  isControllerShortcutKeyboardKeyId,
  migrateDesktopControllerSettingsSnapshot,
} from "@retrovane/shared/input";
import type { Pad } from "./gamepads.ts";
import type {
  GameplayInputContext,
  GameplayInputDependencies,
  SessionInput,
} from "./gameplay-input.ts";
import { type HeldInput, InputStateReader, type MenuInputState } from "./input-state-reader.ts";
import { MenuNavigationRepeat } from "./menu-navigation-repeat.ts";
import { assignSeatedPads, type SeatedPads } from "./player-seats.ts";
import { VoicePushToTalkInputTracker } from "./push-to-talk.ts";
import { type RuntimeMacro, resolveControllerRuntimeMacros } from "./runtime-macros.ts";
import {
  dispatchGameplayInputShortcut,
  findByButton,
  type RuntimeShortcut,
  resolveControllerRuntimeShortcuts,
} from "./runtime-shortcuts.ts";

export const inputPollingIntervalMs = 1000 / 120;

/** Reads pads and keyboard 120 times a second, from its making until it is stopped. */
export class InputLoop {
  readonly #dependencies: GameplayInputDependencies;
  readonly #context: GameplayInputContext;
  readonly #session: SessionInput;
  #padIds: string | undefined;
  #seats: SeatedPads = [];
  #reader: InputStateReader;
  readonly #macros: readonly RuntimeMacro[];
  readonly #shortcuts: readonly RuntimeShortcut[];
  readonly #opensOnRelease: boolean;
  readonly #menuRepeat = new MenuNavigationRepeat();
  readonly #pushToTalk: VoicePushToTalkInputTracker;
  readonly #timer: ReturnType<typeof setInterval>;
  readonly #listeners = new AbortController();

  #lastTickAt = Date.now();

  constructor(
    dependencies: GameplayInputDependencies,
    context: GameplayInputContext,
    session: SessionInput,
  ) {
    const { controllerSettings } = context;
    this.#dependencies = dependencies;
    this.#context = context;
    this.#session = session;
    // Needs the context and session set above. It seats no pads yet; as #padIds is still
    // undefined, the first tick seats whatever is connected, even when that is nothing.
    this.#reader = this.#seatPads([]);
    this.#macros = resolveControllerRuntimeMacros(controllerSettings, context.session);
    this.#shortcuts = resolveControllerRuntimeShortcuts(controllerSettings);
    this.#opensOnRelease = controllerSettings?.advanced.menuButtonOpensOnRelease ?? true;
    this.#pushToTalk = new VoicePushToTalkInputTracker(dependencies.setVoicePushToTalkHeld);
    // The session's playback outlasts the loop, so a macro begun under the previous settings is
    // ended here.
    session.macroPlayback.cancel();
    session.dispatchTracker.reset();
    const { signal } = this.#listeners;
    window.addEventListener("keydown", (event) => this.#pressKey(event), { signal });
    window.addEventListener("keyup", (event) => this.#releaseKey(event), { signal });
    window.addEventListener("blur", () => this.#releaseAllKeys(), { signal });
    this.#timer = setInterval(() => this.#tick(), inputPollingIntervalMs);
    // The first sample is taken at once instead of one interval later, so everything the tick uses
    // must be assigned before this.
    this.#tick();
  }

  get seats(): SeatedPads {
    return this.#seats;
  }

  /**
   * Final for this loop, since an aborted controller cannot be used again. Held keys stay in the
   * session, so a key kept down through a restart remains down for the next loop.
   */
  stop(): void {
    clearInterval(this.#timer);
    this.#listeners.abort();
    this.#pushToTalk.reset();
  }

  #pressKey(event: KeyboardEvent): void {
    if (event.defaultPrevented || this.#isUsedByControl(event)) return;
    if (this.#dependencies.isKeyTaken(event)) return;
    // Held for long, Esc leaves full screen: then its release means nothing.
    if (event.code === "Escape" && event.repeat) this.#session.menuHolds.use("keyboard");
    // Shortcuts go first: a key that belongs to one is not also recorded as held for the game.
    if (this.#runKeyboardShortcut(event)) {
      event.preventDefault();
    } else if (this.#reader.isKeyboardCodeMapped(event.code)) {
      event.preventDefault();
      // One that was held when the window lost the focus must be pressed again.
      if (!event.repeat) this.#session.keys.press(event.code);
    }
  }

  #releaseKey(event: KeyboardEvent): void {
    // Told whatever the held keys say, because a shortcut's key is normally not among them.
    this.#pushToTalk.releaseKeyboardCode(event.code);
    if (this.#session.keys.release(event.code)) event.preventDefault();
  }

  /**
   * Once the focus is gone, a key's release may go to another window; without this it would stay
   * down.
   */
  #releaseAllKeys(): void {
    this.#session.keys.clear();
    this.#pushToTalk.reset();
  }

  /** A focused control keeps what is typed in it, a button the keys that press it. */
  #isUsedByControl({ code, target }: KeyboardEvent): boolean {
    if (!(target instanceof HTMLElement)) return false;
    if (target.isContentEditable || target.matches("input, textarea, select")) return true;
    const isPress = code === "Enter" || code === "Space";
    // With the pause menu visible, Enter and Space are not left to a focused button but go on to
    // the mapping.
    return isPress && target.matches("button") && !this.#dependencies.isPauseMenuVisible();
  }

  /** Gives whether the key belongs to a shortcut. */
  #runKeyboardShortcut({ code, repeat }: KeyboardEvent): boolean {
    if (!isControllerShortcutKeyboardKeyId(code) || this.#dependencies.isPauseMenuVisible()) {
      return false;
    }
    this.#pushToTalk.pressKeyboardKey(code);
    const macro = this.#macros.find(({ keyboardKeyId }) => keyboardKeyId === code);
    const shortcut = this.#shortcuts.find(({ keyboardKeyId }) => keyboardKeyId === code);
    // A repeat runs nothing, yet the key is still reported as taken below, so its default action
    // stays suppressed.
    if (!repeat) this.#run(macro, shortcut);
    return Boolean(macro ?? shortcut);
  }

  /**
   * A macro wins where both share a trigger.
   */
  #run(macro: RuntimeMacro | undefined, shortcut: RuntimeShortcut | undefined): void {
    const { shortcutHandlers } = this.#dependencies;
    const { sessionId } = this.#context.session;
    if (macro) this.#startMacro(macro);
    else if (shortcut) {
      dispatchGameplayInputShortcut(sessionId, shortcut, shortcutHandlers, this.#session.turbo);
    }
  }

  #startMacro(macro: RuntimeMacro): void {
    const count = macro.buttonIds.length;
    this.#session.macroPlayback.start(macro);
    this.#dependencies.showToast({
      message: `${count} ${count === 1 ? "button" : "buttons"} will play with ${macro.delayMs} ms spacing.`,
      title: `Macro: ${macro.title}`,
      tone: "violet",
    });
  }

  #tick(): void {
    const sampledAt = Date.now();
    const tickDeltaMs = sampledAt - this.#lastTickAt;
    this.#lastTickAt = sampledAt;

    const isMenuVisible = this.#dependencies.isPauseMenuVisible();
    // Advance consumes one queued change per key, so it may be called only once a tick; both
    // readers of the sample share this result.
    const held = { keys: this.#session.keys.advance(), pads: this.#readPlayerPads(isMenuVisible) };
    // Comes first because it advances the menu holds, whose players are then kept out of steering
    // repeats and of the game.
    const menuInput = this.#followMenu(held, isMenuVisible);
    const isMenuHeld = this.#session.menuHolds.playerIndexes.size > 0;
    this.#steerMenu(menuInput, isMenuVisible && !isMenuHeld);
    this.#sendGameplay(held, isMenuVisible, sampledAt, tickDeltaMs);
  }

  #readPlayerPads(isMenuVisible: boolean): HeldInput["pads"] {
    const connected = this.#dependencies.readPads();
    const deviceIds = connected.map(({ deviceId }) => deviceId);
    const padIds = deviceIds.join("\n");
    // The order of the pads counts too. Seats and reader are renewed together, before the code
    // below uses them.
    if (padIds !== this.#padIds) {
      this.#padIds = padIds;
      this.#session.chordGuard.forgetAllBut(deviceIds);
      this.#reader = this.#seatPads(connected);
    }
    const pads = connected.map(this.#dependencies.padCapture.holdBack);
    // The position in the result is the player's index, so an empty seat stays as undefined rather
    // than being dropped.
    return this.#seats.slice(0, this.#reader.maxControllers).map((id, playerIndex) => {
      const pad = pads.find(({ deviceId }) => deviceId === id);
      const chords = this.#reader.listMenuChords(playerIndex);
      return pad && this.#session.chordGuard.apply(pad, chords, isMenuVisible);
    });
  }

  /** What a player's buttons mean depends on the pad that they hold. */
  #seatPads(pads: readonly Pad[]): InputStateReader {
    const { controllerSettings, inputMappingProfile, session, temporaryCoreMappings } =
      this.#context;
    const settings = controllerSettings ?? migrateDesktopControllerSettingsSnapshot({});
    const padIds = pads.map(({ deviceId }) => deviceId);
    this.#seats = this.#session.seats.seatPads(settings, padIds);
    // The stored profile is used as it is only without settings and without overrides; a single
    // temporary override leads to the composed profile instead.
    if (!controllerSettings && inputMappingProfile && temporaryCoreMappings.length === 0) {
      return new InputStateReader(inputMappingProfile, null);
    }
    const seated = assignSeatedPads(settings, this.#seats);
    return new InputStateReader(
      composeRuntimeInputMappingProfile(seated, session.platformId, temporaryCoreMappings),
      seated,
    );
  }

  /** Runs what is pressed together with Menu. Gives what is pressed in the menu. */
  #followMenu(held: HeldInput, isMenuVisible: boolean): MenuInputState {
    const { menuGate, menuHolds } = this.#session;
    const menuInput = this.#reader.readMenu(held);
    const toggle = menuInput.actions.find(({ actionId }) => actionId === "toggleMenu");
    const { pressedBy, releasedBy, shortcuts } = menuHolds.advance(
      toggle?.origins ?? [],
      held,
      this.#reader,
      isMenuVisible,
    );
    this.#pushToTalk.sync(menuHolds.shortcutButtons, this.#shortcuts);
    for (const buttons of shortcuts) {
      this.#run(
        findByButton(this.#macros, ({ triggerButtonId }) => triggerButtonId, buttons),
        findByButton(this.#shortcuts, ({ buttonId }) => buttonId, buttons),
      );
    }
    // Passed on every tick, though its result is used only while the menu is visible.
    const steering = menuGate.pass(held, isMenuVisible, this.#reader.pressThreshold);
    const { actions, capturedAt } = isMenuVisible ? this.#reader.readMenu(steering) : menuInput;
    // The toggle is reported for the devices that let go of it or for those that pressed it,
    // depending on the setting, and not for as long as it is held.
    const origins = this.#opensOnRelease ? releasedBy : pressedBy;
    return {
      actions: actions.map((action) =>
        action.actionId === "toggleMenu"
          ? { ...action, origins, pressed: origins.length > 0 }
          : action,
      ),
      capturedAt,
    };
  }

  /** Tells the pause menu what is pressed anew on any device, and which directions are held for long. */
  #steerMenu(menuInput: MenuInputState, canRepeat: boolean): void {
    const held = menuInput.actions.filter((action) => action.pressed);
    const repeated = this.#menuRepeat.advance(new Set(held.map((it) => it.actionId)), canRepeat);
    const before = this.#session.lastMenuPresses;
    // Keyed by action and device, so the same direction on a second pad counts as a new press.
    const presses = new Set(
      held.flatMap(({ actionId, origins }) =>
        origins.map(({ controllerId }) => `${actionId} ${controllerId}`),
      ),
    );
    // The size alone would miss one press replacing another: going from up to down on one pad
    // keeps it at 1. A release also counts as a change, and is then told with no action pressed
    // unless something new came with it.
    const isChanged =
      presses.size !== before.size || [...presses].some((press) => !before.has(press));
    if (!isChanged && repeated.size === 0) return;
    this.#session.lastMenuPresses = presses;
    const actions = menuInput.actions.map(({ actionId, origins }) => {
      // On a change only the new presses are told, and a repeat due in the same tick is left out.
      const told = origins.filter(({ controllerId }) =>
        isChanged ? !before.has(`${actionId} ${controllerId}`) : repeated.has(actionId),
      );
      return { actionId, origins: told, pressed: told.length > 0 };
    });
    this.#dependencies.onPressedMenuActions({ ...menuInput, actions });
  }

  #sendGameplay(
    held: HeldInput,
    wasMenuVisible: boolean,
    inputSampledAtEpochMs: number,
    rendererTickDeltaMs: number,
  ): void {
    const { isPauseMenuVisible, readPointerState, setEmulatorInputState } = this.#dependencies;
    const { dispatchTracker, gate, macroPlayback, menuHolds, turbo } = this.#session;
    const { runState, sessionId } = this.#context.session;
    // Asked again because the menu actions just told may have opened or closed the menu. The
    // earlier answer counts as well, so the press that closes the menu does not reach the game in
    // the same tick.
    const isPlaying = runState === "running" && !isPauseMenuVisible();
    const read = this.#reader.readGameplay(held);
    const isInGame = (playerIndex: number) =>
      isPlaying && !wasMenuVisible && !menuHolds.playerIndexes.has(playerIndex);
    // Runs before the return below so that the gate keeps track of releases and held-back buttons
    // while the game is paused.
    const passed = gate.pass(read, isInGame);
    if (!isPlaying) {
      macroPlayback.cancel();
      dispatchTracker.reset();
      return;
    }
    // Turbo is applied before the macro, and both are left out while the first player is kept from
    // the game.
    const played = isInGame(0) ? macroPlayback.apply(turbo.apply(passed)) : passed;
    const inputState = { ...played, pointer: readPointerState() };
    // An unchanged state that is held goes out again after about 11.1 ms. With ticks some 8.3 ms
    // apart, that is roughly every second tick.
    if (!dispatchTracker.shouldDispatch(inputState)) return;
    setEmulatorInputState({
      inputSampledAtEpochMs,
      inputState,
      rendererDispatchedAtEpochMs: Date.now(),
      rendererTickDeltaMs,
      sessionId,
    }).catch(() => {}); // the next sample takes its place
  }
}
