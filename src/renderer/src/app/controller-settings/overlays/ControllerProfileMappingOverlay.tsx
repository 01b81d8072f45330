/*
 * Lists the controls of one profile by group, with the input that drives each and whether it is
 * required. Nothing is edited in this dialog: Change opens the mapper at the chosen control, and
 * the mapper stores what it captures. The groups come from the same function that gives the mapper
 * its targets, so the ids passed between them match.
 */
import type { ControllerInputProfile } from "@retrovane/shared/input";
import { Badge, Button, Pill } from "../../../ui-kit/index.ts";
import { listProfileMappingGroups } from "../button-profiles.ts";
import styles from "../controller-settings.module.css";
import { createKeyboardKeyLabel } from "../input-labels.ts";
import type { MappingTarget } from "../mapping-targets.ts";
import { useOverlay } from "../overlay.ts";
import { ProfileBadge } from "./ControllerProfileEditorOverlay.tsx";
import { ControllerProfileMapper } from "./ControllerProfileMapper.tsx";
import { ControllerSettingsOverlay, OverlayButtons } from "./ControllerSettingsOverlay.tsx";

/** Shows what drives each control, and lets each be changed alone. */
export function ControllerProfileMappingOverlay({ profile }: { profile: ControllerInputProfile }) {
  // Used to close this dialog and to open the mapper. The mapper gets the profile's id rather than
  // the profile, so it works on what the settings hold, not on the object shown here.
  const overlay = useOverlay();
  return (
    <ControllerSettingsOverlay
      title="Profile Mappings"
      subtitle={profile.title}
      badge={<ProfileBadge profile={profile} />}
      onClose={overlay.close}
    >
      {listProfileMappingGroups(profile).map(({ description, targets, title }) => (
        <section key={title} aria-label={title} className={styles.mappingGroup}>
          <div className={styles.cardHeader}>
            <div className={styles.lines}>
              <h4>{title}</h4>
              <p>{description}</p>
            </div>
            <Badge>{targets.length} inputs</Badge>
          </div>
          <ul className={styles.mappings}>
            {targets.map((target) => (
              <li key={target.id}>
                <span className={styles.mappingLabel}>{target.label}</span>
                <ControllerBindingLabel {...target} />
                <Badge variant={target.isRequired ? "new" : "muted"}>
                  {target.isRequired ? "Required" : "Optional"}
                </Badge>
                <Button
                  aria-label={`Change ${target.label}`}
                  onClick={() =>
                    overlay.open(
                      <ControllerProfileMapper
                        profileId={profile.id}
                        initialControlId={target.id}
                      />,
                    )
                  }
                >
                  Change
                </Button>
              </li>
            ))}
          </ul>
        </section>
      ))}
      <OverlayButtons>
        <Button size="md" onClick={overlay.close}>
          Close
        </Button>
      </OverlayButtons>
    </ControllerSettingsOverlay>
  );
}

/**
 * Takes a whole mapping target by spread but reads two of its fields, so it depends on neither the
 * control's id nor its label.
 */
function ControllerBindingLabel({
  inputLabel,
  source,
}: Pick<MappingTarget, "inputLabel" | "source">) {
  // A keyboard source is labelled from its key code and drawn as a key. Anything else, including a
  // control without a source, shows the target's ready-made label.
  return source?.kind === "keyboardCode" ? (
    <kbd>{createKeyboardKeyLabel(source.code)}</kbd>
  ) : (
    <Pill>{inputLabel}</Pill>
  );
}
