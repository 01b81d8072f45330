/*
 * Draws the multiplayer page: a form for the player's gamer tag, followed by guidance on inviting
 * a friend, the supported systems and the numbered steps. Only the gamer tag is live; the rest
 * comes from constants and from shared tables that are read once when the module loads.
 * GamerTagRow shows the state of the gamerTag store and passes typing, saving and clearing on to
 * the gamerTag object. It boils that state down to two flags for the pill that GamerTagState
 * draws.
 */
import {
  desktopNetplayControllerRuntimePolicies,
  longestGamerTag,
} from "@retrovane/shared/netplay";
import { defaultPlatformDescriptors } from "@retrovane/shared/platform";
import { BadgeCheck, CircleCheck, Network, Play, Send, Trash2, User, Users } from "lucide-react";
import { useEffect } from "react";
import { useStore } from "zustand";
import { Button, FormRow, Input, Pill, SettingsSection } from "../../../ui-kit/index.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import { gamerTagHint } from "../gamer-tag.ts";
import { FactCells } from "./FactCells.tsx";
import styles from "./NetplaySettingsPage.module.css";

/**
 * The controller policies decide which systems are listed; the platform descriptors only supply
 * the names. A platform without a descriptor still appears, under its bare id. The results also
 * serve as React keys, so no two may be the same.
 */
const supportedMultiplayerSystems = desktopNetplayControllerRuntimePolicies.map(
  ({ platformId }) =>
    defaultPlatformDescriptors.find(({ id }) => id === platformId)?.displayName ?? platformId,
);

/**
 * The order counts, because the number shown is the index plus one: the first entry is step 1.
 * Titles are the keys and must differ.
 */
const steps = [
  { title: "Choose a game", text: "Open its menu in the library and choose Launch Lobby." },
  { title: "Share the code", text: "Send the invite code however you like." },
  { title: "Play together", text: "Retrovane lines up both games before play begins." },
];

export function NetplaySettingsPage() {
  return (
    <>
      <SettingsSection
        icon={<User size={17} />}
        title="Player Identity"
        description="Name shown in multiplayer lobbies and chat."
      >
        <GamerTagRow />
      </SettingsSection>
      <SettingsSection
        icon={<Network size={17} />}
        title="Play With Friends"
        description="Choose a game, invite a friend, and play together from your own libraries."
      >
        <div className={styles.panel}>
          <Users size={22} aria-hidden="true" />
          <div>
            <h4>Play together from your own libraries</h4>
            <p>Open a supported game's menu in the library, launch a lobby and send the code.</p>
          </div>
        </div>
        <FactCells
          facts={[
            { icon: Users, caption: "Players", value: "Host is Player 1" },
            { icon: CircleCheck, caption: "Game setup", value: "Retrovane checks the match" },
            { icon: Send, caption: "Invite", value: "Copy or email code" },
          ]}
        />
      </SettingsSection>
      <SettingsSection
        icon={<Play size={17} />}
        title="Supported Systems"
        description="Games you can invite a friend to play today."
      >
        <ul aria-label="Supported multiplayer systems" className={styles.systems}>
          {supportedMultiplayerSystems.map((system) => (
            <li key={system}>
              <Pill>{system}</Pill>
            </li>
          ))}
        </ul>
      </SettingsSection>
      <SettingsSection
        icon={<Users size={17} />}
        title="How It Works"
        description="What happens when you invite someone."
      >
        <ol className={styles.steps}>
          {steps.map(({ title, text }, index) => (
            <li key={title}>
              <span className={styles.number}>{index + 1}</span>
              <h4>{title}</h4>
              <p>{text}</p>
            </li>
          ))}
        </ol>
      </SettingsSection>
    </>
  );
}

/**
 * `text` is what the field holds and savedTag is what is stored, with null for no tag. Clear is of
 * use as soon as either is there: with no saved tag and an empty field it is disabled, while
 * typing one letter enables it.
 */
function GamerTagRow() {
  const { gamerTag } = useApplication();
  const { isLoaded, isSaving, savedTag, text } = useStore(gamerTag.store);
  // Loads when the row appears, and again if the context ever gives another gamerTag object.
  useEffect(() => {
    gamerTag.load();
  }, [gamerTag]);
  // Covers the first load as well as a save. The field and both buttons are locked for that time,
  // so nobody types over a tag that hasn't arrived or changes one that is being saved.
  const isBusy = !isLoaded || isSaving;
  return (
    <FormRow
      label="Gamer tag"
      hint={gamerTagHint}
      stacked
      control={
        <form
          className={styles.gamerTag}
          onSubmit={(event) => {
            // Keeps the browser from loading the page anew. Enter in the field comes this way as
            // well as the Save button.
            event.preventDefault();
            gamerTag.save();
          }}
        >
          <Input
            aria-label="Gamer tag"
            disabled={isBusy}
            maxLength={longestGamerTag}
            placeholder="RetrovanePlayer"
            spellCheck={false}
            value={text}
            onChange={(event) => gamerTag.type(event.target.value)}
          />
          <GamerTagState isBusy={isBusy} isClaimed={savedTag !== null} />
          <Button disabled={isBusy} size="md" type="submit" variant="primary">
            <BadgeCheck size={15} aria-hidden="true" />
            {isSaving ? "Saving..." : "Save"}
          </Button>
          <Button disabled={isBusy || (!savedTag && !text)} size="md" onClick={gamerTag.clear}>
            <Trash2 size={15} aria-hidden="true" />
            Clear
          </Button>
        </form>
      }
    />
  );
}

function GamerTagState({ isBusy, isClaimed }: { isBusy: boolean; isClaimed: boolean }) {
  // Being busy goes first, because before the load is done a missing tag doesn't yet mean that
  // none is set. Otherwise a player with a tag could briefly read "Not set".
  if (isBusy) return <Pill variant="violet">Syncing</Pill>;
  return isClaimed ? <Pill variant="green">Claimed</Pill> : <Pill>Not set</Pill>;
}
