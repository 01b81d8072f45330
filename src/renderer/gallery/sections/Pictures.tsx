/*
 * Draws the logo once, then the same row of platform icons at five sizes, so they can be compared.
 * The "unknown" id is passed beside the default platforms, without a label, to show what an id
 * outside that list gives.
 */
import { defaultPlatformDescriptors } from "@retrovane/shared/platform";
import { TextLogo } from "../../src/app/logo/TextLogo.tsx";
import { PlatformIcon } from "../../src/app/platform-icons/PlatformIcon.tsx";
import { Section, Specimen } from "./Specimen.tsx";

/**
 * "card" is left out because it gets a specimen of its own with a single icon.
 */
const sizes = ["indicator", "nav", "inline", "list", "detail"] as const;

export function Pictures() {
  return (
    <Section title="Pictures">
      <Specimen wide name="TextLogo">
        <TextLogo />
      </Specimen>
      {sizes.map((size) => (
        <Specimen wide key={size} name={`PlatformIcon, ${size}`}>
          {defaultPlatformDescriptors.map(({ id, displayName }) => (
            <PlatformIcon key={id} platformId={id} size={size} label={displayName} />
          ))}
          <PlatformIcon platformId="unknown" size={size} />
        </Specimen>
      ))}
      <Specimen name="PlatformIcon, card">
        <PlatformIcon platformId="n64" size="card" />
      </Specimen>
    </Section>
  );
}
