/*
 * Shows how the game looks as it is being edited, with its play figures. Title and cover address
 * come from the draft and follow unsaved edits; file name, source, play figures, background and
 * initials come from the game itself.
 */
import { Badge, StatItem } from "../../ui-kit/index.ts";
import {
  createLibraryGameCoverInitials,
  getArtBackground,
} from "../library/library-game-presentation.ts";
import { PlatformIcon } from "../platform-icons/PlatformIcon.tsx";
import { formatPlayTime } from "./format-play-time.ts";
import styles from "./preview-panel.module.css";
import {
  type RomSettingsProps,
  useDraftField,
  usePlatformLabel,
  useRomSettings,
} from "./useRomSettings.ts";

export function RomSettingsPreviewPanel({ settings }: RomSettingsProps) {
  // Initials and background keep to this game, so a title typed in the form changes the heading
  // but not the initials.
  const game = useRomSettings(settings, (state) => state.game);
  // Without a count the panel shows "--"; a count of 0 still shows as 0.
  const screenshotCount = useRomSettings(settings, (state) => state.screenshotCount);
  // An empty address counts as no cover: the initials take the picture's place and the badge reads
  // "Needs Art".
  const coverAssetUrl = useDraftField(settings, "coverAssetUrl");
  const title = useDraftField(settings, "title");
  const platformLabel = usePlatformLabel(settings);
  return (
    <div className={styles.panel}>
      <div className={styles.cover} style={{ background: getArtBackground(game) }}>
        {coverAssetUrl ? (
          <img src={coverAssetUrl} alt="" />
        ) : (
          <span className={styles.initials}>{createLibraryGameCoverInitials(game)}</span>
        )}
      </div>
      <div className={styles.name}>
        <div className={styles.title} title={title}>
          {title}
        </div>
        <div className={styles.fileName} title={game.fileName}>
          {game.fileName}
        </div>
      </div>
      <div className={styles.system}>
        <PlatformIcon platformId={game.systemId} size="detail" label={platformLabel} />
        <div>
          <div className={styles.caption}>System</div>
          {platformLabel}
        </div>
      </div>
      <div className={styles.figures}>
        <StatItem label="Plays" value={game.playMetrics.playCount} />
        <StatItem label="Time Played" value={formatPlayTime(game.playMetrics.secondsPlayed)} />
        <StatItem label="Screenshots" value={screenshotCount ?? "--"} />
      </div>
      <div className={styles.badges}>
        <Badge>{game.source.kind}</Badge>
        <Badge variant={coverAssetUrl ? "new" : "muted"}>
          {coverAssetUrl ? "Artwork" : "Needs Art"}
        </Badge>
      </div>
    </div>
  );
}
