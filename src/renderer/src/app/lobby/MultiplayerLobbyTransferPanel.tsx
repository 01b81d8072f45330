/*
 * Shows the progress of a game's transfer from a policy object that already holds the finished
 * texts, the percentage and a tone. The panel calculates nothing; it only turns the tone into an
 * icon and two colours.
 */
import { CircleCheck, CloudUpload, TriangleAlert } from "lucide-react";
import { Pill, ProgressBar } from "../../ui-kit/index.ts";
import textStyles from "../../ui-kit/styles/text.module.css";
import styles from "./lobby-game.module.css";
import type { DesktopMultiplayerLobbyTransferPolicy } from "./lobby-game-policy.ts";

/**
 * Each tone the policy can have needs an entry, or the lookup below fails. The bar and the pill
 * take their colours separately: an active transfer has a cyan bar and a violet pill.
 */
const looks = {
  active: { bar: "cyan", icon: CloudUpload, pill: "violet" },
  complete: { bar: "green", icon: CircleCheck, pill: "green" },
  failed: { bar: "red", icon: TriangleAlert, pill: "red" },
} as const;

/** How far a borrowed game has travelled. */
export function MultiplayerLobbyTransferPanel({
  transfer,
}: {
  transfer: DesktopMultiplayerLobbyTransferPolicy;
}) {
  const { byteLabel, message, percentComplete, phaseLabel, title, tone } = transfer;
  const { bar, icon: Icon, pill } = looks[tone];
  return (
    <section aria-live="polite" className={styles.transfer}>
      <div className={styles.line}>
        <Icon size={20} aria-hidden="true" />
        <span className={textStyles.lines}>
          <strong className={textStyles.name}>{title}</strong>
          <span className={textStyles.detail}>{message}</span>
        </span>
        <Pill variant={pill}>{phaseLabel}</Pill>
      </div>
      <ProgressBar
        size="sm"
        label={`${percentComplete}%`}
        meta={byteLabel}
        tone={bar}
        value={percentComplete}
      />
    </section>
  );
}
