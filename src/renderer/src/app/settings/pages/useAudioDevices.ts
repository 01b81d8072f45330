import { useEffect, useState } from "react";
import {
  type AudioDeviceOption,
  listAudioInputDeviceOptions,
  listAudioOutputDeviceOptions,
  systemDefaultDevice,
} from "../audio-devices.ts";

/** The devices that are connected now. A list that can't be had holds the system's default alone. */
export function useAudioDevices() {
  const [inputs, setInputs] = useState<readonly AudioDeviceOption[]>([systemDefaultDevice]);
  const [outputs, setOutputs] = useState<readonly AudioDeviceOption[]>([systemDefaultDevice]);
  useEffect(() => {
    const list = () => {
      listAudioInputDeviceOptions().then(setInputs, () => {});
      listAudioOutputDeviceOptions().then(setOutputs, () => {});
    };
    list();
    navigator.mediaDevices?.addEventListener("devicechange", list);
    return () => navigator.mediaDevices?.removeEventListener("devicechange", list);
  }, []);
  return { inputs, outputs };
}
