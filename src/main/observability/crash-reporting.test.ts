/*
 * Checks what crash reports reveal about a player's session, by putting a recording client in
 * place of the real one. Updates for runner, room and lobby write to processScope, which lasts for
 * the whole module, while each fault gets a Scope of its own in reports. Values that must not
 * leave the computer contain the word "secret", so one search through the serialized scope finds
 * any of them.
 */
import type { RunnerStatusSnapshot } from "@retrovane/shared/emulation";
import {
  defaultDesktopNetplayLobbyStateSnapshot,
  defaultDesktopNetplayStateSnapshot,
  type NetplayLobby,
  type NetplayRoom,
  type NetplayVoiceGrant,
} from "@retrovane/shared/netplay";
import { expect, it, vi } from "vitest";
import { captureDesktopRunnerDiagnostic, initializeDesktopSentryMain } from "./crash-reporting.ts";
import {
  updateDesktopSentryLobbyScope,
  updateDesktopSentryNetplayScope,
  updateDesktopSentryRunnerScope,
} from "./process-scope.ts";

/** Keeps what it is told, as the client's scopes do. */
class Scope {
  contexts: Record<string, unknown> = {};
  extra: unknown;
  fingerprint: unknown;
  tags: Record<string, string> = {};
  /**
   * A context is replaced as a whole under its name, whereas tags add up and stay until the same
   * name is set again.
   */
  setContext = (name: string, context: unknown) =>
    Object.assign(this.contexts, { [name]: context });
  setExtras = (extra: unknown) => Object.assign(this, { extra });
  setFingerprint = (fingerprint: unknown) => Object.assign(this, { fingerprint });
  setTag = (name: string, value: string) => Object.assign(this.tags, { [name]: value });
}

/**
 * Vitest lifts vi.mock above the imports, so its factory can run before these constants exist.
 * They are therefore touched inside startReportClient and not directly in the factory.
 */
const processScope = new Scope();
const reports: (Scope & { error?: Error })[] = [];
vi.mock("./report-client.ts", () => ({
  startReportClient: () => ({
    // The error joins the latest report, so withScope has to come first; without a report it lands
    // on an object that is thrown away.
    captureException: (error: Error) => Object.assign(reports.at(-1) ?? {}, { error }),
    processScope,
    withScope: (describe: (scope: Scope) => void) => {
      // Stored before describe runs, so that an exception captured inside it finds its own scope
      // at the end of the list.
      reports.push(new Scope());
      describe(reports.at(-1) as Scope);
    },
  }),
}));

/**
 * The core may be reported, but the session id and the title may not.
 */
const session = {
  coreId: "mgba",
  gameId: "game",
  platformId: "gb",
  runState: "running",
  sessionId: "secret session",
  title: "secret title",
} as const;
const idle: RunnerStatusSnapshot = {
  activeSession: null,
  detail: "",
  phase: "ready",
  supportedPlatformIds: [],
};

it("describes game, room and lobby without ids, names or grants", async () => {
  vi.stubEnv("RETROVANE_SENTRY_DSN", "https://key@host/1");
  expect(initializeDesktopSentryMain()).toMatchObject({ enabled: true });
  const voice = {
    privateGrant: { token: "secret token" } as NetplayVoiceGrant,
    refreshedAtEventSeq: 1,
    requested: true,
    roomAvailable: false,
    unavailableReason: null,
  };
  const room = { inviteCode: "secret", roomId: "secret room", status: "playing" } as NetplayRoom;
  // One of the two places is empty, so the expected playerCount is 1 and not the length of the
  // list.
  const players = [
    { displayName: "secret", occupied: true },
    { displayName: null, occupied: false },
  ];
  const lobby = { inviteCode: "secret", lobbyId: "secret lobby", players } as NetplayLobby;

  // First active, then idle: the context must go back to null values while the core's tag remains.
  updateDesktopSentryRunnerScope({ ...idle, activeSession: session });
  updateDesktopSentryRunnerScope(idle);
  const inRoom = { ...defaultDesktopNetplayStateSnapshot, role: "host", room, voice } as const;
  updateDesktopSentryNetplayScope(inRoom);
  // The same room without a role, to check that the role's tag stays "host".
  updateDesktopSentryNetplayScope({ ...inRoom, role: null });
  updateDesktopSentryLobbyScope({ ...defaultDesktopNetplayLobbyStateSnapshot, lobby, voice });

  // The updates may arrive later than the calls; the lobby's is the last one made, so its context
  // is the sign to go on.
  await expect.poll(() => processScope.contexts).toHaveProperty("desktop_netplay_lobby");
  expect(processScope.contexts).toMatchObject({
    desktop_netplay: { roomIdHash: "7cd8fcc78f525c7f", status: "playing" },
    desktop_netplay_lobby: { gameReadinessCount: 0, playerCount: 1 },
    desktop_runner: { active: false, coreId: null, sessionIdHash: null },
  });
  // What ended leaves its tags, which tell what was played last.
  expect(processScope.tags).toMatchObject({
    "retrovane.netplay.role": "host",
    "retrovane.netplay.voice_requested": "true",
    "retrovane.runner.core_id": "mgba",
  });
  // Functions are left out by JSON.stringify, so this searches the contexts, tags, extra and
  // fingerprint that were recorded.
  expect(JSON.stringify(processScope)).not.toContain("secret");
});

it("groups faults of the runner by command and message, and leads to where they were found", async () => {
  // No command and no request are given, hence "event" in the fingerprint, "none" in the tag and a
  // null requestIdHash.
  captureDesktopRunnerDiagnostic({
    extra: { exitCode: 1, logPath: "/home/ann/log" },
    message: "Native runner exited",
    runnerStatusSnapshot: { ...idle, activeSession: session },
  });
  await expect.poll(() => reports).toHaveLength(1);
  expect(reports[0]).toMatchObject({
    contexts: { runner: { activeSession: { coreId: "mgba" }, requestIdHash: null } },
    extra: { exitCode: 1 },
    fingerprint: ["runner", "event", "Native runner exited"],
    tags: { "retrovane.area": "runner", "retrovane.runner.command": "none" },
  });
  // A path can contain the name of the user's account, so it is dropped while the exit code stays.
  expect(reports[0]?.extra).not.toHaveProperty("logPath");
  // The call isn't awaited, so this file is in the stack only if the Error is created before the
  // first asynchronous step of the capture.
  expect(reports[0]?.error?.stack).toContain("crash-reporting.test.ts");
});
