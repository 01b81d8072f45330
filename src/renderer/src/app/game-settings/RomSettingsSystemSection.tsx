/*
 * Lets the user correct which console a game belongs to. The select hands the choice to
 * `changeSystem` and is locked while the game is in a disc set, a change is pending or metadata is
 * being fetched.
 */
import { defaultPlatformDescriptors } from "@retrovane/shared/platform";
import { FormRow, Select, SettingsSection } from "../../ui-kit/index.ts";
import styles from "./rom-settings.module.css";
import { type RomSettingsProps, useRomSettings } from "./useRomSettings.ts";

/** Also those that can't be played here: a game may be of one. */
const consoles = defaultPlatformDescriptors.map(({ displayName, id }) => ({
  label: displayName,
  value: id,
}));

export function RomSettingsSystemSection({ settings }: RomSettingsProps) {
  const { discSet, systemId } = useRomSettings(settings, (state) => state.game);
  // Undefined while no change is pending. Until a change is settled the select shows this id in
  // place of the game's own, so the choice doesn't jump back.
  const pendingSystemId = useRomSettings(settings, (state) => state.pendingSystemId);
  const resolvingMetadata = useRomSettings(settings, (state) => state.resolvingMetadata);
  const errorMessage = useRomSettings(settings, (state) => state.systemUpdateError);
  // The store read must stay left of `||`: on the right it would be skipped while a change is
  // pending, and React would see a different number of hooks.
  const isChanged =
    useRomSettings(settings, (state) => state.systemUpdated) || pendingSystemId !== undefined;
  return (
    <SettingsSection
      title="System"
      description="Correct the console when an ambiguous ROM was detected incorrectly."
    >
      <FormRow
        label="Console"
        hint={describeSystem(discSet !== null, isChanged)}
        control={
          <Select
            aria-label="Console"
            width={220}
            disabled={discSet !== null || pendingSystemId !== undefined || resolvingMetadata}
            options={consoles}
            value={pendingSystemId ?? systemId}
            onChange={settings.changeSystem}
          />
        }
      />
      {isChanged && (
        <p className={styles.done}>Per-game graphics settings were reset for the new system.</p>
      )}
      {errorMessage && <p className={styles.error}>{errorMessage}</p>}
    </SettingsSection>
  );
}

function describeSystem(isInDiscSet: boolean, isChanged: boolean): string {
  // The disc set comes first, since its hint explains why the select is locked, whether or not the
  // system was changed before.
  if (isInDiscSet) return "Detach this game from its disc set before changing the system.";
  if (!isChanged) return "Used for launch, metadata lookup, filters, and system artwork.";
  return "System saved. Use Refresh metadata to repair title, artwork, genres, and about text.";
}
