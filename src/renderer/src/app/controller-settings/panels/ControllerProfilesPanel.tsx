/*
 * Shows the button profiles as cards, followed by the default mappings for each system the current
 * runtime supports. Creating, mapping and editing profiles are handed to overlays, and deletion
 * changes the settings once its confirmation overlay calls back. Each profile card compares its id
 * with the known inputs to say who uses it. The system list is derived from the platform
 * descriptors and the runtime target, and each entry manages its own mappings.
 */
import type { ControllerInputProfile } from "@retrovane/shared/input";
import {
  defaultPlatformDescriptors,
  resolveDesktopPlatformDescriptorsForRuntime,
} from "@retrovane/shared/platform";
import { ListChecks, Pencil, Plus, Trash2, WandSparkles } from "lucide-react";
import { Badge, Button } from "../../../ui-kit/index.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import { deleteProfile } from "../button-profiles.ts";
import styles from "../controller-settings.module.css";
import { useOverlay } from "../overlay.ts";
import { ControllerDeleteConfirmationOverlay } from "../overlays/ControllerDeleteConfirmationOverlay.tsx";
import { ControllerProfileEditorOverlay } from "../overlays/ControllerProfileEditorOverlay.tsx";
import { ControllerProfileMapper } from "../overlays/ControllerProfileMapper.tsx";
import { ControllerProfileMappingOverlay } from "../overlays/ControllerProfileMappingOverlay.tsx";
import { useConnectedInputs, useControllerSettings } from "../useControllerSettings.ts";
import { PanelTitle } from "./ControllerHelpPopover.tsx";
import { ControllerSystemDefaultCard } from "./ControllerSystemDefaultCard.tsx";

export function ControllerProfilesPanel() {
  const { runtimeTarget } = useApplication();
  const overlay = useOverlay();
  const { controllerProfiles } = useControllerSettings();
  // Narrows the default platforms to the current runtime target, so the system list below can
  // differ between runtimes.
  const platforms = resolveDesktopPlatformDescriptorsForRuntime(
    defaultPlatformDescriptors,
    runtimeTarget,
  );
  return (
    <>
      <section className={styles.summary} aria-label="Create Button Profile">
        <div className={styles.lines}>
          <h3>Create the physical button layout for a controller or keyboard.</h3>
        </div>
        <Button
          size="md"
          variant="primary"
          onClick={() => overlay.open(<ControllerProfileEditorOverlay />)}
        >
          <Plus size={14} aria-hidden="true" />
          Create Button Profile
        </Button>
      </section>
      <PanelTitle title="Button Profiles" />
      <div className={styles.cards}>
        {controllerProfiles.map((profile) => (
          <ControllerProfileCard key={profile.id} profile={profile} />
        ))}
      </div>
      <PanelTitle
        title="Default System Mappings"
        help={{
          body: "Customize a system, then press a button on the controller you want to use. Retrovane names that mapping after the controller and automatically uses it whenever that controller is assigned to a player for the launched system.",
          title: "System mappings",
        }}
      />
      <ul className={styles.rows}>
        {platforms.map((platform) => (
          <ControllerSystemDefaultCard key={platform.id} platform={platform} />
        ))}
      </ul>
    </>
  );
}

/**
 * Wording for profiles with these two ids. The record type promises an entry for any string, yet
 * other ids find nothing, which is why the lookup needs its own fallback. The use text appears
 * when no input has the profile selected.
 */
const builtInLabels: Record<string, { layout: string; use: string }> = {
  keyboard: { layout: "Keyboard", use: "Physical keyboard layout" },
  standard: { layout: "Xbox / XInput", use: "Physical controller layout" },
};

function ControllerProfileCard({ profile }: { profile: ControllerInputProfile }) {
  const { controllerSettings } = useApplication();
  const overlay = useOverlay();
  // Holds offline inputs as well as connected ones, so a profile can be shown as used by a
  // controller that is not plugged in at the moment.
  const inputs = useConnectedInputs();
  // The id drives the usage lookup, the wording, the button mapper and the deletion. Built-in
  // profiles can still be mapped and edited from this card; their delete button is the one that is
  // disabled.
  const { bindings, builtIn, id, title } = profile;
  // Matches on the profile id the input has selected. Two matching inputs give "Used by" and both
  // labels separated by a comma; an empty list falls back to the use text, which for a custom
  // profile is "Not assigned".
  const users = inputs.filter(({ profileId }) => profileId === id).map(({ label }) => label);
  // Goes by id and not by the builtIn flag, so a built-in profile with an id missing from the
  // table would read "Custom" too.
  const labels = builtInLabels[id] ?? { layout: "Custom", use: "Not assigned" };
  return (
    <section aria-label={title} className={styles.inputCard}>
      <div className={styles.lines}>
        <small>{labels.layout}</small>
        <h4>{title}</h4>
      </div>
      <div className={styles.badges}>
        <Badge>{bindings.length} mapped controls</Badge>
        <Badge>{users.length > 0 ? `Used by ${users.join(", ")}` : labels.use}</Badge>
      </div>
      <div className={styles.buttons}>
        <div className={styles.buttonGroup}>
          <Button
            variant="primary"
            onClick={() => overlay.open(<ControllerProfileMapper profileId={id} />)}
          >
            <WandSparkles size={14} aria-hidden="true" />
            Map Buttons
          </Button>
          <Button
            onClick={() => overlay.open(<ControllerProfileMappingOverlay profile={profile} />)}
          >
            <ListChecks size={14} aria-hidden="true" />
            Mappings
          </Button>
        </div>
        <div className={styles.buttonGroup}>
          <Button
            onClick={() => overlay.open(<ControllerProfileEditorOverlay profile={profile} />)}
          >
            <Pencil size={14} aria-hidden="true" />
            Edit
          </Button>
          <Button
            disabled={builtIn}
            onClick={() =>
              overlay.open(
                <ControllerDeleteConfirmationOverlay
                  kindLabel="Profile"
                  itemLabel={title}
                  onConfirm={() =>
                    controllerSettings.change((settings) => deleteProfile(settings, id))
                  }
                />,
              )
            }
          >
            <Trash2 size={14} aria-hidden="true" />
            Delete
          </Button>
        </div>
      </div>
    </section>
  );
}
