import { mkdtemp } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { type LocalServices, startLocalServices } from "@retrovane/local-services";
import type { LibraryGame } from "@retrovane/shared/library";
import type { DesktopNetplayPhase } from "@retrovane/shared/netplay";
import { createProfileRoot, removeFolder } from "../application.ts";
import { type TestGameName, writeTestGame } from "../fixtures/games/build.ts";
import { NetplayPlayer } from "./netplay-player.ts";

/** Two whole applications, the services between them, and a folder for what they are given. */
export class TwoPlayers {
  private constructor(
    public host: NetplayPlayer,
    public guest: NetplayPlayer,
    readonly services: LocalServices,
    readonly folder: string,
    private readonly options: Omit<Parameters<typeof NetplayPlayer.start>[0], "profile">,
  ) {}

  static async start(
    chooseSwitches: (folder: string) => Promise<string[]> = async () => [],
  ): Promise<TwoPlayers> {
    const [services, profileRoot, folder] = await Promise.all([
      startLocalServices(),
      createProfileRoot(),
      mkdtemp(path.join(tmpdir(), "retrovane-players-")),
    ]);
    const shared = { profileRoot, services, switches: await chooseSwitches(folder) };
    const [host, guest] = await Promise.all([
      NetplayPlayer.start({ profile: "host", ...shared }),
      NetplayPlayer.start({ profile: "guest", ...shared }),
    ]);
    return new TwoPlayers(host, guest, services, folder, shared);
  }

  /** One player's application ends as in a crash, and is started again. */
  async crash(profile: "guest" | "host"): Promise<NetplayPlayer> {
    await this[profile].application.stop("SIGKILL");
    this[profile] = await NetplayPlayer.start({ profile, ...this.options });
    return this[profile];
  }

  /** Gives the host's game, then the guest's. */
  async addTestGame(name: TestGameName): Promise<[LibraryGame, LibraryGame]> {
    const filePath = await writeTestGame(name, this.folder);
    return Promise.all([this.host.addGame(filePath), this.guest.addGame(filePath)]);
  }

  /** A game that both see may still wait for its room, which then takes no pause. */
  async waitForPhase(phase: DesktopNetplayPhase): Promise<void> {
    await Promise.all([this.host.waitForPhase(phase), this.guest.waitForPhase(phase)]);
  }

  async stop(): Promise<void> {
    await Promise.all([this.host.stop(), this.guest.stop()]);
    await this.services.stop();
    await Promise.all([removeFolder(this.options.profileRoot), removeFolder(this.folder)]);
  }
}
