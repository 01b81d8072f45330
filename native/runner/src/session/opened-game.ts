/*
 * Takes a core file and a launch request to a core that has its game loaded and its battery saves
 * restored, then makes states from it and closes it. Everything that can fail happens in open(),
 * and the constructor is private, so an instance exists only once all steps have succeeded. Once
 * the core is created, a failure releases what was opened in the same order as close(): core, game
 * file, note. Whether the game is shared in netplay is settled at opening and later decides what a
 * state carries.
 */
import { mkdir } from "node:fs/promises";
import type { RunnerLoadRomPayload } from "@retrovane/shared/emulation";
import type { CoreFile } from "../core/core-files.ts";
import { chooseOptionValue } from "../core/core-options.ts";
import { LoadedCore } from "../core/loaded-core.ts";
import { BatterySaves, type SaveReport } from "./battery-saves.ts";
import type { BegunCoreNote } from "./begun-core.ts";
import { type GameFile, openGameFile } from "./game-file.ts";
import { bringSavesAlong } from "./launched-name.ts";
import { addCoreName } from "./state-core.ts";
import { addDisc } from "./state-disc.ts";

/** A core with a game and its battery saves in place, ready for the first frame. */
export class OpenedGame {
  readonly core: LoadedCore;
  readonly coreBuild: string;
  readonly coreName: string;
  readonly note: BegunCoreNote;
  readonly saves: BatterySaves;
  readonly #file: GameFile;
  readonly #isShared: boolean;

  static async open(
    coreFile: CoreFile,
    note: BegunCoreNote,
    launch: RunnerLoadRomPayload,
    reportSaves: SaveReport,
  ): Promise<OpenedGame> {
    const { saveDirectoryPath, systemDirectoryPath } = launch.runtimeDirectoryPaths;
    // bringSavesAlong lists the save folder and would fail if it weren't there. An existing folder
    // is no error.
    await mkdir(saveDirectoryPath, { recursive: true });
    await mkdir(systemDirectoryPath, { recursive: true });

    const isShared = launch.saveDataMode === "netplay";
    // This comes before the core is created, so that the saves already have the names by which the
    // core will look for them. A netplay game leaves the folder's saves under their names.
    if (!isShared) await bringSavesAlong(launch);
    const core = new LoadedCore(coreFile.filePath, {
      chooseOption: (key, declaration) =>
        chooseOptionValue(key, declaration, launch.coreGraphicsProfile),
      isShared,
      saveDirectoryPath,
      systemDirectoryPath,
    });
    // Declared outside the try so that the catch can dispose of it. It is still null if opening
    // the file is what failed.
    let file: GameFile | null = null;
    try {
      file = await openGameFile(launch, core.needsFilePath);
      if (!(await core.loadGame(file.filePath, file.content))) {
        const reason = core.wantsGraphicsCard
          ? "needs the graphics card, which this runner cannot use"
          : "does not support it";
        throw new Error(
          `${launch.title} could not be loaded. The game file may be damaged, or ${launch.coreId} ${reason}.`,
        );
      }
      if (launch.controllerDeviceId) core.plugInController(launch.controllerDeviceId);
      const saves = new BatterySaves(core, saveDirectoryPath, reportSaves);
      // The copy has to come before restore() and before the game runs with the changed core,
      // while the folder still holds what was saved earlier.
      if (note.isChange(coreFile)) await saves.keepCopy();
      await saves.restore();
      // The note begins only after the game has loaded and its saves are restored, so a start that
      // fails earlier never gets here.
      await note.begin(coreFile);
      return new OpenedGame(core, coreFile.name, isShared, file, saves, note);
    } catch (error) {
      await core.close();
      await file?.dispose();
      await note.forgetUnused();
      throw error;
    }
  }

  private constructor(
    core: LoadedCore,
    coreName: string,
    isShared: boolean,
    file: GameFile,
    saves: BatterySaves,
    note: BegunCoreNote,
  ) {
    this.note = note;
    this.core = core;
    this.coreName = coreName;
    this.coreBuild = `${coreName} ${core.version}`;
    this.#isShared = isShared;
    this.#file = file;
    this.saves = saves;
  }

  get sizeBytes(): number {
    return this.#file.sizeBytes;
  }

  async saveState(): Promise<Buffer> {
    const state = await this.core.saveState();
    // Some cores play on to the next place where they can save, so whoever saves is a bit ahead.
    if (this.#isShared) await this.core.loadState(state);
    // takeCoreName looks for its mark at the very end, so the name goes on before the disc and
    // whatever addDisc adds has to come off first. A shared state carries no core name.
    const noted = this.#isShared ? state : addCoreName(state, this.coreName);
    return addDisc(noted, this.core.discDrive, { isShared: this.#isShared });
  }

  async close(): Promise<void> {
    await this.core.close();
    await this.#file.dispose();
    await this.note.forgetUnused();
  }
}
