/*
 * Drives one running application as a participant in netplay, through the functions its page has
 * on `window.retrovaneDesktop`. Starting opens a line, launches the application with that line's
 * environment and subscribes to the room's state, so that a snapshot is both kept in a list and
 * raised as an event named after its phase. Reading the room and waiting for a phase use that
 * record, while the rest goes through one typed call into the page. A game has to be added before
 * it can be hosted or joined with, and a state can be read only while a session is active.
 */
import { once } from "node:events";
import { readFile } from "node:fs/promises";
import path from "node:path";
import type { LocalServices } from "@retrovane/local-services";
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import type { RetrovaneDesktopApi } from "@retrovane/shared/ipc";
import type { LibraryGame } from "@retrovane/shared/library";
import type { DesktopNetplayPhase, DesktopNetplayStateSnapshot } from "@retrovane/shared/netplay";
import { RunningApplication } from "../application.ts";
import { longestWaitMs } from "../longest-wait.ts";

type Line = Awaited<ReturnType<LocalServices["openLine"]>>;
type Desktop = RetrovaneDesktopApi;
/**
 * Members that don't return a promise map to `never` and so drop out of the union, which keeps
 * them from being passed to `ask`. With `never[]` as parameters, a function matches whatever
 * arguments it takes.
 */
type RequestName = {
  [Name in keyof Desktop]: Desktop[Name] extends (...values: never[]) => Promise<unknown>
    ? Name
    : never;
}[keyof Desktop];

interface PlayerOptions {
  conditions?: Line["conditions"];
  environment?: Record<string, string>;
  profile: string;
  profileRoot: string;
  services: LocalServices;
  /** For the browser that shows the window. */
  switches?: string[];
}

/** One player's whole application, on a line of its own to the relay. */
export class NetplayPlayer {
  /** Every snapshot of the room that the page was told, oldest first. */
  readonly told: DesktopNetplayStateSnapshot[] = [];
  readonly #phases = new EventTarget();

  private constructor(
    readonly application: RunningApplication,
    readonly line: Line,
  ) {}

  static async start(options: PlayerOptions): Promise<NetplayPlayer> {
    const { conditions, environment, profile, profileRoot, services, switches = [] } = options;
    const line = await services.openLine(conditions);
    // The line is opened first because its environment has to be there at launch. The caller's
    // entries are spread last and win over the line's where both have the same name.
    const application = await RunningApplication.start({
      environment: { ...line.environment, ...environment },
      profile,
      profileRoot,
      switches,
    });
    const player = new NetplayPlayer(application, line);
    // The page can hand this function to its subscription below only once it is exposed. The
    // snapshot is stored before the event goes out, so whoever the event wakes already finds it in
    // `room`.
    await application.page.exposeFunction("tellTest", (snapshot: DesktopNetplayStateSnapshot) => {
      player.told.push(snapshot);
      player.#phases.dispatchEvent(new Event(snapshot.phase));
    });
    await application.page.evaluate(() => {
      const { tellTest } = window as unknown as { tellTest: (snapshot: unknown) => void };
      window.retrovaneDesktop.onDesktopNetplayStateChanged(tellTest);
    });
    return player;
  }

  /** Calls a function of the page's bridge. */
  ask<Name extends RequestName>(
    name: Name,
    ...values: Parameters<Desktop[Name]>
  ): Promise<Awaited<ReturnType<Desktop[Name]>>> {
    return this.application.page.evaluate(
      (called, given) =>
        (window.retrovaneDesktop[called] as (...all: unknown[]) => Promise<never>)(...given),
      name,
      values as unknown[],
    );
  }

  async addGame(filePath: string): Promise<LibraryGame> {
    const { libraryGames } = await this.ask("addImportedSourcePaths", {
      importedSourcePaths: [filePath],
    });
    // The title is derived from the file name: `game-boy.gb` gives "game boy". A library that
    // titles the file otherwise ends in the error below.
    const title = path.parse(filePath).name.replaceAll("-", " ");
    const game = libraryGames.find((candidate) => candidate.title === title);
    if (!game) throw new Error(`The library has no ${title}.`);
    return game;
  }

  /** Starts the game and a room with it; gives its code. */
  async host(game: LibraryGame, coreId: RunnerActiveSession["coreId"]): Promise<string> {
    const { id, source, systemId, title } = game;
    await this.ask("loadRom", { coreId, gameId: id, platformId: systemId, source, title });
    const { inviteCode } = await this.ask("createDesktopNetplayRoom", {
      mode: null,
      sessionId: null,
    });
    if (!inviteCode) throw new Error("The room has no code.");
    return inviteCode;
  }

  async join(inviteCode: string, { id }: LibraryGame): Promise<void> {
    await this.ask("joinDesktopNetplayRoom", { inviteCode, libraryGameId: id });
  }

  get room(): DesktopNetplayStateSnapshot | undefined {
    return this.told.at(-1);
  }

  /** A phase that passes quickly is only seen by who waits already. */
  async waitForPhase(phase: DesktopNetplayPhase): Promise<void> {
    // Only the latest snapshot counts, not an earlier one with the same phase. Nothing is awaited
    // between this check and the listener, so no snapshot can slip in between. On an
    // `EventTarget`, `once` gives "error" no special meaning, so waiting for that phase resolves
    // like the others.
    if (this.room?.phase === phase) return;
    await once(this.#phases, phase, { signal: AbortSignal.timeout(longestWaitMs) }).catch(() => {
      const seen = this.told.map((snapshot) => snapshot.phase).join(", ");
      throw new Error(`No "${phase}" came: ${seen}. ${this.room?.errorMessage ?? ""}`);
    });
  }

  async getSession(): Promise<RunnerActiveSession | null> {
    return (await this.ask("getRunnerStatusSnapshot")).activeSession;
  }

  /** What the game's core would need to go on elsewhere. */
  async readState(): Promise<Buffer> {
    const session = await this.getSession();
    if (!session) throw new Error("No game runs.");
    const { coreId, gameId, sessionId } = session;
    const slotId = "slot-1" as const;
    await this.ask("saveState", { sessionId, slotId });
    const { profileFolder } = this.application;
    // The save is awaited first, so the file is there to be read. Its path follows from the
    // session's own `gameId` and `coreId`.
    const states = path.join(profileFolder, "user-data", "managed-library", "save-states");
    return readFile(path.join(states, ".netplay", gameId, coreId, "netplay", `${slotId}.ss`));
  }

  async stop(): Promise<void> {
    await this.application.stop();
  }
}
