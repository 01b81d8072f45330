/*
 * Fills the place beside the rail with the game's title and a few facts about the session, drawn
 * straight from the props. If the room has a status, a notice about the multiplayer session comes
 * between the introduction and the facts.
 */
import { useStore } from "zustand";
import { useApplication } from "../root/ApplicationContext.ts";
import type { PanelProps } from "./InGamePauseMenu.tsx";
import styles from "./pause-menu.module.css";
import type { SharedRoomStatus } from "./shared-room.ts";

/** What shows beside the list of items until one of them opens its panel. */
export function InGamePauseMenuMainPanel({
  session: { coreId, platformId, runState, title },
}: PanelProps) {
  const roomStatus = useStore(useApplication().room.store, ({ status }) => status);
  // Pairs of name and value in the order shown; the name is also the React key, so it must be
  // unique.
  const facts = [
    ["System", platformId.toUpperCase()],
    ["Core", coreId],
    ["Status", runState],
  ];
  return (
    <section className={styles.panel}>
      <div className={styles.headerText}>
        <span className={styles.eyebrow}>Game Menu</span>
        <h2 className={styles.title}>{title}</h2>
        <p className={styles.description}>
          Save, load, change speed, manage cheats, or return to the game without leaving the player.
        </p>
      </div>
      {roomStatus && <InGameNetplayStatusNotice status={roomStatus} />}
      <dl className={styles.facts}>
        {facts.map(([name, value]) => (
          <div key={name} className={styles.fact}>
            <dt>{name}</dt>
            <dd className={styles.factValue}>{value}</dd>
          </div>
        ))}
      </dl>
    </section>
  );
}

/**
 * Translates the tones of a room status into the names used in data-tone: paused becomes violet,
 * warning amber. A tone added to the status needs an entry here too.
 */
const kitTones = { active: "green", neutral: "default", paused: "violet", warning: "amber" };

function InGameNetplayStatusNotice({
  status: { details = [], message, title, tone },
}: {
  status: SharedRoomStatus;
}) {
  // The status role lets screen readers announce changes while the menu is open. A status without
  // details is drawn with no list, and each detail is coloured by its own tone, independent of the
  // notice's.
  return (
    <div role="status" className={styles.notice} data-tone={kitTones[tone]}>
      <span className={styles.eyebrow}>Multiplayer</span>
      <strong className={styles.noticeTitle}>{title}</strong>
      <p className={styles.description}>{message}</p>
      {details.length > 0 && (
        <dl className={styles.noticeDetails}>
          {details.map((detail) => (
            <div key={detail.label} className={styles.fact} data-tone={kitTones[detail.tone]}>
              <dt>{detail.label}</dt>
              <dd className={styles.factValue}>{detail.value}</dd>
            </div>
          ))}
        </dl>
      )}
    </div>
  );
}
