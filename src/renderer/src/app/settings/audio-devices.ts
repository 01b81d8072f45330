/*
 * Turns the browser's media devices into options for the settings, with the system default in
 * front, and adds a saved device that is absent. A Map keyed by device id keeps the order and lets
 * each id in once.
 */
import { systemDefaultDeviceId } from "@retrovane/shared/settings";

export interface AudioDeviceOption {
  deviceId: string;
  label: string;
  /** As the settings keep it, for the time when the device isn't there. */
  storedLabel: string | null;
}

export interface SavedAudioDevice {
  deviceId: string;
  deviceLabel: string | null;
}

export const systemDefaultDevice: AudioDeviceOption = {
  deviceId: systemDefaultDeviceId,
  label: "System default",
  storedLabel: null,
};

export const listAudioInputDeviceOptions = () => listAudioDeviceOptions("audioinput");
export const listAudioOutputDeviceOptions = () => listAudioDeviceOptions("audiooutput");

async function listAudioDeviceOptions(kind: MediaDeviceKind): Promise<AudioDeviceOption[]> {
  // Browsers leave mediaDevices out in insecure contexts; the system default is then the only
  // option.
  const devices = (await navigator.mediaDevices?.enumerateDevices()) ?? [];
  const options = new Map([[systemDefaultDevice.deviceId, systemDefaultDevice]]);
  for (const device of devices) {
    const label = device.label.trim(); // empty until the microphone is allowed
    const deviceId = device.deviceId || label;
    // The browser's own "default" entry is left out, as the system default option already stands
    // for it. A device without a label couldn't be told apart by the user.
    const isListed = device.kind === kind && label && device.deviceId !== "default";
    // The first device with an id wins; a later one with the same id is skipped.
    if (!isListed || options.has(deviceId)) continue;
    options.set(deviceId, { deviceId, label, storedLabel: withoutDefaultPrefix(label) });
  }
  return [...options.values()];
}

function withoutDefaultPrefix(label: string): string {
  // "Default - Screen" is stored as "Screen". "default -" would leave nothing, so the whole label
  // is kept.
  return label.replace(/^default\s*-\s*/i, "").trim() || label;
}

/** A device that was chosen stays in the list while it isn't connected. */
export function withSavedDevice(
  options: readonly AudioDeviceOption[],
  { deviceId, deviceLabel }: SavedAudioDevice,
  nameless: string,
): readonly AudioDeviceOption[] {
  if (options.some((option) => option.deviceId === deviceId)) return options;
  // Without a saved label the option shows the nameless text, but its stored label stays null, so
  // that text isn't taken for the device's name.
  return [...options, { deviceId, label: deviceLabel ?? nameless, storedLabel: deviceLabel }];
}
