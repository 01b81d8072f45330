/*
 * Draws three switches for the online features of the library, each over one flag of the
 * "services" record.
 */
import { Cloud } from "lucide-react";
import { SettingsSection } from "../../../ui-kit/index.ts";
import { SwitchRow } from "../SettingRows.tsx";
import { useAppSettingsSection } from "../useAppSettingsSection.ts";

export function ServiceSettingsPage() {
  // The switches don't depend on one another here. Switching metadata off sends metadataEnabled
  // alone, and the artwork and cheat rows stay usable with the values they had, so a rule that
  // ties them together would have to be added in this component.
  const [services, change] = useAppSettingsSection("services", "Metadata and cheat settings");
  return (
    <SettingsSection
      icon={<Cloud size={17} />}
      title="Retrovane Services"
      description="Defaults for Retrovane Cloud-backed library features."
    >
      <SwitchRow
        label="Metadata"
        hint="Canonical titles, artwork, genres, and about text."
        value={services.metadataEnabled}
        onChange={(metadataEnabled) => change({ metadataEnabled })}
      />
      <SwitchRow
        label="Artwork"
        hint="Remote covers are cached into the managed library."
        value={services.artworkEnabled}
        onChange={(artworkEnabled) => change({ artworkEnabled })}
      />
      <SwitchRow
        label="Cheats"
        hint="Canonical cheat variants from the Retrovane cheat server."
        value={services.cheatsEnabled}
        onChange={(cheatsEnabled) => change({ cheatsEnabled })}
      />
    </SettingsSection>
  );
}
