/*
 * Names a new or existing button profile and can lead straight on to mapping its buttons. The
 * typed name is held locally and written to the settings on save, while the mapping is left to
 * another overlay that finds the profile by its id. Both buttons that save need a name that is not
 * blank.
 */
import type { ControllerInputProfile } from "@retrovane/shared/input";
import { WandSparkles } from "lucide-react";
import { useState } from "react";
import { Badge, Button } from "../../../ui-kit/index.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import { TextRow } from "../../settings/SettingRows.tsx";
import { createControllerProfile, saveProfile } from "../button-profiles.ts";
import styles from "../controller-settings.module.css";
import { useOverlay } from "../overlay.ts";
import { ControllerProfileMapper } from "./ControllerProfileMapper.tsx";
import { ControllerSettingsOverlay, OverlayButtons } from "./ControllerSettingsOverlay.tsx";

/** Names a button profile; without one it makes a new one. */
export function ControllerProfileEditorOverlay({ profile }: { profile?: ControllerInputProfile }) {
  const { controllerSettings } = useApplication();
  const overlay = useOverlay();
  // Held in state without a setter, so a new profile is created once and keeps its id from the
  // first save to the mapper.
  const [edited] = useState(() => profile ?? createControllerProfile("New Controller Profile"));
  const [name, setName] = useState(edited.title);
  const title = name.trim();
  const save = () => {
    controllerSettings.change((settings) => {
      // Its buttons may have been mapped since.
      const current = settings.controllerProfiles.find(({ id }) => id === edited.id) ?? edited;
      // A profile that is not stored yet falls back to the one made here. The title comes last so
      // that the typed name replaces the stored one, while the rest stays as stored.
      return saveProfile(settings, { ...current, title });
    });
    overlay.close();
  };
  return (
    <ControllerSettingsOverlay
      title={profile ? "Edit Profile" : "Create Profile"}
      subtitle="Name the profile, then map its buttons."
      badge={profile && <ProfileBadge profile={profile} />}
      onClose={overlay.close}
    >
      <TextRow label="Profile name" value={name} onChange={setName} />
      <p className={styles.note}>
        <Badge variant="new">Physical layout</Badge> Assign this to a player in Overview. System
        mappings are configured below.
      </p>
      <OverlayButtons>
        <Button size="md" onClick={overlay.close}>
          Cancel
        </Button>
        <Button size="md" disabled={title === ""} onClick={save}>
          Save Profile
        </Button>
        <Button
          size="md"
          variant="primary"
          disabled={title === ""}
          onClick={() => {
            // Saving must come first: the mapper looks the profile up in the settings and renders
            // nothing if it is missing. It also closes this overlay before the next one opens.
            save();
            overlay.open(<ControllerProfileMapper profileId={edited.id} />);
          }}
        >
          <WandSparkles size={14} aria-hidden="true" />
          Map Buttons
        </Button>
      </OverlayButtons>
    </ControllerSettingsOverlay>
  );
}

export function ProfileBadge({ profile }: { profile: ControllerInputProfile }) {
  return profile.builtIn ? <Badge variant="new">Default</Badge> : <Badge>Custom</Badge>;
}
