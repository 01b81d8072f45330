/*
 * Lets one game override the app's 3D graphics profile. The select shows the pending choice while
 * there is one and otherwise what the game has stored; a new choice goes to `setGraphicsProfile`.
 * The app default is read alongside so that the labels can say what "default" currently means.
 */
import { useStore } from "zustand";
import { FormRow, Select, SettingsSection } from "../../ui-kit/index.ts";
import {
  isCoreGraphicsProfileNativeOnlyForPlatform,
  resolveCoreGraphicsProfileDescriptorsForPlatform,
} from "../graphics/core-graphics-profiles.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import {
  getEffectiveProfileLabel,
  type LaunchSelection,
  toSupportedSelection,
} from "./launch-override.ts";
import styles from "./rom-settings.module.css";
import { type RomSettingsProps, useRomSettings } from "./useRomSettings.ts";

export function RomSettingsLaunchSection({ settings }: RomSettingsProps) {
  const { audioVideo } = useApplication();
  const defaultProfile = useStore(
    audioVideo.settings.store,
    ({ settings: { video } }) => video.coreGraphicsProfile,
  );
  const game = useRomSettings(settings, (state) => state.game);
  const pendingProfile = useRomSettings(settings, (state) => state.pendingGraphicsProfile);
  const errorMessage = useRomSettings(settings, (state) => state.launchError);
  // Platforms whose graphics are native only have no profile to choose. The return must stay below
  // the hooks, since React needs the same hooks in the same order on every render.
  if (isCoreGraphicsProfileNativeOnlyForPlatform(game.systemId)) return null;

  // `undefined` means no change is pending, while `null` is a pending return to the default. So
  // undefined shows the stored choice, null shows "default" and a profile shows itself. The change
  // handler does the reverse and turns "default" into null.
  const selection =
    pendingProfile === undefined ? toSupportedSelection(game) : (pendingProfile ?? "default");
  const defaultLabel = getEffectiveProfileLabel(game.systemId, defaultProfile);
  return (
    <SettingsSection title="Launch" description="Startup options saved only for this game.">
      <FormRow
        label="3D graphics override"
        hint={
          selection === "default"
            ? `Uses app default: ${defaultLabel}.`
            : `This game launches with ${getEffectiveProfileLabel(game.systemId, selection)}; app default stays ${defaultLabel}.`
        }
        control={
          <Select<LaunchSelection>
            aria-label="3D graphics override"
            width={190}
            disabled={pendingProfile !== undefined}
            options={[
              { label: `Use default (${defaultLabel})`, value: "default" },
              ...resolveCoreGraphicsProfileDescriptorsForPlatform(game.systemId),
            ]}
            value={selection}
            onChange={(next) => settings.setGraphicsProfile(next === "default" ? null : next)}
          />
        }
      />
      {errorMessage && <p className={styles.error}>{errorMessage}</p>}
    </SettingsSection>
  );
}
