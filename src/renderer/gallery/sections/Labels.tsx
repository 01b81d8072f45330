/*
 * Lays out the small display pieces of the UI kit, such as badges, avatars, thumbnails and
 * surfaces, in their variants. The lists at the top are mapped into elements, and where a second
 * property should vary as well, the index picks it from another list instead of showing every
 * combination. Nothing here holds state; the pictures come from one sample game's cover.
 */
import { Heart, Star } from "lucide-react";
import {
  Avatar,
  Badge,
  Count,
  Divider,
  Pill,
  PixelStrip,
  Rating,
  SectionLabel,
  StatItem,
  StatusDot,
  Surface,
  Thumbnail,
} from "../../src/ui-kit/index.ts";
import { sampleGames } from "../samples/games.ts";
import { Section, Specimen } from "./Specimen.tsx";

/**
 * Shared by the text badges and the icon badges. Each mapping makes its own array, so the same
 * size can be a key in both.
 */
const sizes = ["sm", "md", "lg"] as const;
const tileSizes = ["xs", "sm", "md", "lg", "xl"] as const;
/**
 * Picked with index % 3. The four avatar tones come out as circle, square, soft and circle again,
 * and the nine thumbnail tones show each shape three times. A fourth shape would need the
 * remainder changed as well.
 */
const shapes = ["circle", "square", "soft"] as const;
const tones = [
  "default",
  "violet",
  "pink",
  "green",
  "amber",
  "red",
  "cyan",
  "blue",
  "fire",
] as const;
const presences = ["online", "playing", "idle", "offline"] as const;
/**
 * The third game in the list. The optional access gives undefined rather than throwing if the list
 * is shorter.
 */
const cover = sampleGames[2]?.cover;

export function Labels() {
  // Badges combine five variants with three sizes, and the key joins both, as in "newsm", because
  // either alone would repeat. Surfaces take radius and padding by position: the third, violet,
  // gets lg for both, and only the second, elevated, is interactive. A new surface tone needs an
  // entry in both of those lists, or its radius and padding are undefined.
  return (
    <Section title="Labels and tiles">
      <Specimen name="Badge">
        {(["new", "fav", "pro", "rank", "muted"] as const).map((variant) =>
          sizes.map((size) => (
            <Badge key={variant + size} variant={variant} size={size}>
              {variant.toUpperCase()}
            </Badge>
          )),
        )}
        {sizes.map((size) => (
          <Badge key={size} iconOnly variant="fav" size={size}>
            <Heart size={11} fill="currentColor" />
          </Badge>
        ))}
      </Specimen>
      <Specimen name="Pill">
        {(["default", "violet", "green", "amber", "red", "pink"] as const).map((variant) => (
          <Pill key={variant} variant={variant}>
            {variant}
          </Pill>
        ))}
        <Pill size="lg" variant="green">
          <StatusDot status="playing" pulsing /> Large
        </Pill>
      </Specimen>
      <Specimen name="Avatar">
        {tileSizes.map((size) => (
          <Avatar key={size} size={size}>
            MA
          </Avatar>
        ))}
        {(["default", "green", "pink", "blue"] as const).map((tone, index) => (
          <Avatar key={tone} size="lg" tone={tone} shape={shapes[index % 3]} interactive>
            OT
          </Avatar>
        ))}
        <Avatar size={44} imageSrc={cover} status={<StatusDot framed status="playing" />} />
      </Specimen>
      <Specimen name="Thumbnail">
        {tileSizes.map((size) => (
          <Thumbnail key={size} size={size} imageSrc={cover} />
        ))}
        {tones.map((tone, index) => (
          <Thumbnail key={tone} tone={tone} shape={shapes[index % 3]}>
            <Star size={16} />
          </Thumbnail>
        ))}
      </Specimen>
      <Specimen name="StatusDot">
        {presences.map((status) => (
          <Pill key={status}>
            <StatusDot status={status} pulsing={status === "playing"} /> {status}
          </Pill>
        ))}
        <StatusDot framed status="online" />
      </Specimen>
      <Specimen name="Count, Rating and SectionLabel">
        <Count>128</Count>
        <Count active>12</Count>
        <Rating>
          <Star size={10} fill="currentColor" /> 4.6
        </Rating>
        <SectionLabel>Recently played</SectionLabel>
      </Specimen>
      <Specimen name="StatItem">
        {(["violet", "pink", "amber", "green", "blue", "cyan", "fire"] as const).map((accent) => (
          <StatItem key={accent} accent={accent} value="42" label={accent} />
        ))}
        <StatItem value="42" label="plain" />
      </Specimen>
      <Specimen stacked name="PixelStrip and Divider">
        <PixelStrip />
        <Divider />
        <Divider flush />
      </Specimen>
      <Specimen wide name="Surface">
        {(["default", "elevated", "violet", "danger"] as const).map((tone, index) => (
          <Surface
            key={tone}
            tone={tone}
            interactive={index === 1}
            radius={(["sm", "md", "lg", "md"] as const)[index]}
            padding={(["sm", "md", "lg", "md"] as const)[index]}
          >
            {tone}
          </Surface>
        ))}
      </Specimen>
    </Section>
  );
}
