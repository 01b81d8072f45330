/*
 * Connects the capture dialog to one button profile. The profile is looked up by id in the current
 * settings on each render, and an accepted input is written back right away, so closing halfway
 * keeps the controls that were done.
 */
import type { ControllerControlId } from "@retrovane/shared/input";
import { useApplication } from "../../root/ApplicationContext.ts";
import {
  captureProfileMapping,
  listProfileMappingGroups,
  saveProfile,
} from "../button-profiles.ts";
import { useOverlay } from "../overlay.ts";
import { isShortcutKey } from "../shortcuts.ts";
import { useControllerSettings } from "../useControllerSettings.ts";
import { ControllerMappingCaptureOverlay } from "./ControllerMappingCaptureOverlay.tsx";

interface ControllerProfileMapperProps {
  initialControlId?: ControllerControlId;
  profileId: string;
}

/** Maps what a pad or keyboard has to the controls of a pad. */
export function ControllerProfileMapper({
  initialControlId,
  profileId,
}: ControllerProfileMapperProps) {
  const { controllerSettings } = useApplication();
  const overlay = useOverlay();
  const settings = useControllerSettings();
  const profile = settings.controllerProfiles.find(({ id }) => id === profileId);
  // No dialog is shown for an id that is not in the settings, such as that of a profile that was
  // never saved.
  if (!profile) return null;
  return (
    <ControllerMappingCaptureOverlay
      title={profile.title}
      targets={listProfileMappingGroups(profile).flatMap(({ targets }) => targets)}
      initialTargetId={initialControlId}
      onCaptureInput={(controlId, { source }) => {
        // A key that already serves a shortcut is refused before anything is stored. The dialog
        // then shows it as not matched and goes on waiting.
        if (isShortcutKey(settings, source)) return false;
        const mapped = captureProfileMapping(profile, controlId, source);
        controllerSettings.change((stored) => saveProfile(stored, mapped));
        return true;
      }}
      onClose={overlay.close}
    />
  );
}
