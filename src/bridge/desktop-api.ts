/*
 * Builds the object through which the page reaches the main process. Its request functions and
 * subscriptions come from the shared tables of keys, so most additions are made there and not
 * here. Requests pass through an invoke function chosen by key; library requests, public lobbies
 * and raw frames have modules of their own because they keep state between calls.
 */
import { isEnvironmentFlagOn } from "@retrovane/shared/environment";
import {
  bridgeOnlyRequestKeys,
  DesktopIpcChannel,
  type DesktopIpcEventKey,
  type DesktopIpcRequestFunctions,
  type DesktopIpcRequestKey,
  type DesktopIpcSubscriptions,
  desktopIpcEventKeys,
  desktopIpcRequests,
  type RetrovaneDesktopApi,
} from "@retrovane/shared/ipc";
import { type IpcRendererEvent, ipcRenderer, webUtils } from "electron";
import { invokeDesktopIpc } from "./invoke.ts";
import { invokeLibraryRequest } from "./library-requests.ts";
import { subscribePublicLobbyDirectory } from "./public-lobbies.ts";
import { subscribeRawEmulatorFrameReady } from "./raw-frames.ts";

export function createRetrovaneDesktopApi(): RetrovaneDesktopApi {
  const { arch, env, platform, versions } = process;
  return {
    ...createRequestFunctions(),
    ...createSubscriptions(),
    architecture: arch,
    getPathForFile: (file) => webUtils.getPathForFile(file as File),
    platform,
    runnerDebugLogsEnabled: isEnvironmentFlagOn(env.RETROVANE_RUNNER_DEBUG_LOGS),
    runtime: "electron",
    shellVersion: versions.electron ?? "",
    webViewVersion: versions.chrome ?? "",
  };
}

/**
 * The requests are grouped in families, which are flattened into one object. createPayload turns
 * the argument into a list of none or one: removeWatchFolder("/games") sends its channel and
 * "/games", while getAppVersion() sends the channel alone.
 */
function createRequestFunctions(): DesktopIpcRequestFunctions {
  const bridgeOnly: readonly string[] = bridgeOnlyRequestKeys;
  const functions = Object.values(desktopIpcRequests)
    .flatMap((family) => Object.entries(family))
    .filter(([key]) => !bridgeOnly.includes(key))
    .map(([key, request]) => {
      const channel = DesktopIpcChannel[key as DesktopIpcRequestKey];
      const invoke = chooseInvoke(key);
      return [
        key,
        (payload: never) => invoke(channel, ...(request.createPayload(payload) as [] | [unknown])),
      ];
    });
  return Object.fromEntries(functions);
}

function chooseInvoke(key: string): typeof invokeDesktopIpc {
  // Library replies may hold only changes, which have to be applied to the list before.
  if (key in desktopIpcRequests.library) return invokeLibraryRequest;
  // The crash reporter's own configuration is asked for before anything can be reported.
  if (key === "getDesktopSentryConfiguration") return ipcRenderer.invoke.bind(ipcRenderer);
  return invokeDesktopIpc;
}

function createSubscriptions(): DesktopIpcSubscriptions {
  // The key windowStateChanged becomes onWindowStateChanged.
  const subscriptions = desktopIpcEventKeys.map((key) => [
    `on${key.charAt(0).toUpperCase()}${key.slice(1)}`,
    (listener: (...payload: unknown[]) => void) => subscribe(key, listener),
  ]);
  // The port comes with the event, which plain subscriptions hold back, so this one is left out
  // and onRawEmulatorFrameReady takes its place. The lobby subscription below has to follow the
  // spread to override the plain one.
  const { onEmulatorRawFramePortReady: _replaced, ...plain } = Object.fromEntries(subscriptions);
  return {
    ...plain,
    onDesktopNetplayPublicLobbiesChanged: subscribePublicLobbyDirectory,
    onRawEmulatorFrameReady: subscribeRawEmulatorFrameReady,
  };
}

function subscribe(key: DesktopIpcEventKey, listener: (...payload: unknown[]) => void): () => void {
  const channel = DesktopIpcChannel[key];
  // Each subscription gets a handler of its own, so a listener that subscribed twice is called
  // twice and loses only one of them at a time.
  const handle = (_event: IpcRendererEvent, ...payload: unknown[]) => listener(...payload);
  ipcRenderer.on(channel, handle);
  // Nothing is returned: the page must not get hold of the renderer's channels.
  return () => {
    ipcRenderer.off(channel, handle);
  };
}
