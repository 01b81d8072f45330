/*
 * Checks, against a stubbed browser device list, which audio outputs are offered and how a saved
 * device that isn't connected joins them.
 */
import { afterEach, expect, test, vi } from "vitest";
import { listAudioOutputDeviceOptions, withSavedDevice } from "./audio-devices.ts";

afterEach(() => vi.unstubAllGlobals());

test("lists what can be chosen, each device once, and the one that isn't connected", async () => {
  const output = (deviceId: string, label: string) => ({ deviceId, kind: "audiooutput", label });
  const enumerateDevices = async () => [
    output("default", "Default - Speakers"),
    output("a", " Speakers "),
    output("a", "Speakers again"),
    output("b", ""),
    output("", "Headset"),
    output("c", "Default - Screen"),
    output("d", "default -"),
    { deviceId: "e", kind: "audioinput", label: "Microphone" },
  ];
  vi.stubGlobal("navigator", { mediaDevices: { enumerateDevices } });
  const options = await listAudioOutputDeviceOptions();
  // Each row is id, label and stored label. "b" is missing for want of a label, while "Headset"
  // has no id and is known by its label.
  expect(options.map((option) => Object.values(option))).toEqual([
    ["systemDefault", "System default", null],
    ["a", "Speakers", "Speakers"],
    ["Headset", "Headset", "Headset"],
    ["c", "Default - Screen", "Screen"],
    ["d", "default -", "default -"],
  ]);

  const gone = { deviceId: "gone", deviceLabel: null };
  // The second call finds "gone" already listed and adds nothing, so "Other" never shows up.
  const all = withSavedDevice(withSavedDevice(options, gone, "Saved audio output"), gone, "Other");
  expect(all.slice(5)).toEqual([
    { deviceId: "gone", label: "Saved audio output", storedLabel: null },
  ]);
});
