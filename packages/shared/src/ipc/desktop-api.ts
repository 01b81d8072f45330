import type { RawFramePayload } from "../emulation/index.ts";
import type { DesktopIpcRequestKey } from "./channels.ts";
import type { DesktopIpcEventArguments, DesktopIpcEventKey } from "./events.ts";
import type { IpcRequest } from "./request.ts";
import type { DesktopIpcFamily, DesktopIpcRequests } from "./requests.ts";

/** What the bridge asks on its own account; the page has no functions for it. */
export const bridgeOnlyRequestKeys = [
  "getWholeLibrarySnapshot",
  "reportDesktopPreloadIssue",
  "startDesktopNetplayPublicLobbyDirectory",
  "stopDesktopNetplayPublicLobbyDirectory",
] as const satisfies readonly DesktopIpcRequestKey[];

type PageRequestKey = Exclude<DesktopIpcRequestKey, (typeof bridgeOnlyRequestKeys)[number]>;

type FindRequest<Key> = {
  [Family in DesktopIpcFamily]: Key extends keyof DesktopIpcRequests[Family]
    ? DesktopIpcRequests[Family][Key]
    : never;
}[DesktopIpcFamily];

type RequestFunction<Request> =
  Request extends IpcRequest<infer Arguments, infer _Payload, infer Reply>
    ? (...args: Arguments) => Promise<Reply>
    : never;

/** One function for each request of the page, named as in the table. */
export type DesktopIpcRequestFunctions = {
  [Key in PageRequestKey]: RequestFunction<FindRequest<Key>>;
};

type Subscribe<Arguments extends unknown[]> = (
  listener: (...args: Arguments) => void,
) => () => void;

/** One function for each event; what it returns ends the subscription. */
export type DesktopIpcSubscriptions = {
  [Key in Exclude<
    DesktopIpcEventKey,
    "emulatorRawFramePortReady"
  > as `on${Capitalize<Key>}`]: Subscribe<DesktopIpcEventArguments<Key>>;
} & { onRawEmulatorFrameReady: Subscribe<[frame: RawFramePayload]> };

/** The page's only door to the back end. */
export interface RetrovaneDesktopApi extends DesktopIpcRequestFunctions, DesktopIpcSubscriptions {
  architecture: string;
  /** The path of a `File` that the user dropped on the page or picked in it. */
  getPathForFile(file: object): string;
  /** "darwin", "win32" or "linux". */
  platform: string;
  runnerDebugLogsEnabled: boolean;
  runtime: string;
  shellVersion: string;
  webViewVersion: string;
}
