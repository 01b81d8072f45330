import type { RTCPeerConnectionConfig } from "werift";

/** Everybody reaches this program without help. */
export const directConnection: RTCPeerConnectionConfig = {
  bundlePolicy: "max-bundle",
  iceServers: [],
};
