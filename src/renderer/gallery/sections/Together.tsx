/*
 * Shows the parts for playing with others, and the frames that hold a running game or a settings
 * page. Together covers players and chat, Frames the larger layouts. Each keeps a single boolean
 * that its own buttons change, so that a state such as speaking or paused can be seen coming and
 * going. No stream runs here: a cover image takes the place of the game.
 */
import { Gamepad2 } from "lucide-react";
import { useState } from "react";
import {
  Button,
  ChatBar,
  ChatMsg,
  GameStreamSurface,
  NavItem,
  PanelHeader,
  PlayerPip,
  SettingsLayout,
  Surface,
} from "../../src/ui-kit/index.ts";
import { sampleGames } from "../samples/games.ts";
import { Section, Specimen } from "./Specimen.tsx";
import styles from "./sections.module.css";

/**
 * Puts player pips in their different states side by side, then a short chat. One pip is both
 * muted and speaking, to show how the two combine.
 */
export function Together() {
  // Flipped by a click on the first pip only; the other speaking pips have the flag set for good.
  const [speaking, setSpeaking] = useState(true);
  // The second message is a string in braces because JSX text would fold its line break into a
  // space, and the "\n" has to reach ChatMsg.
  return (
    <Section title="Playing together">
      <Specimen name="PlayerPip">
        <PlayerPip
          speaking={speaking}
          avatar="MA"
          name="marisol"
          label="Host"
          ping="18 ms"
          onClick={() => setSpeaking(!speaking)}
        />
        <PlayerPip avatar="OT" name="otto" status="playing" ping="42 ms" />
        <PlayerPip muted speaking avatar="JB" name="junebug" label="Muted" />
        <PlayerPip disabled avatar="KI" name="kit" />
        <PlayerPip size="sm" avatar="MA" name="small" />
        <PlayerPip size="sm" compact speaking avatar="OT" />
      </Specimen>
      <Specimen stacked name="ChatMsg and ChatBar">
        <ChatMsg avatar="OT" name="otto" time="20:14">
          Can everybody hear me?
        </ChatMsg>
        <ChatMsg self avatar="MA" name="marisol" time="20:15">
          {"Loud and clear.\nNew line, kept as typed."}
        </ChatMsg>
        <ChatBar />
        <ChatBar disabled placeholder="Chat is closed" />
      </Specimen>
    </Section>
  );
}

/**
 * Shows two stream surfaces that are tied by one state, then a settings layout with four surfaces
 * as content.
 */
export function Frames() {
  // Drives the first surface. Its footer button sets it to true and its pauseAction button back to
  // false. The button in the second surface sets it to true as well, which shows that a
  // placeholder can hold a working control; pressed while already paused, it changes nothing.
  const [paused, setPaused] = useState(false);
  // status and paused are both derived from the same boolean, so they can't disagree. The cover is
  // read with optional chaining, so a sample list with fewer than eight games leaves the image
  // without a source.
  return (
    <Section title="Frames">
      <Specimen wide name="GameStreamSurface">
        <div className={styles.stage}>
          <GameStreamSurface
            aria-label="Running game"
            status={paused ? "paused" : "streaming"}
            paused={paused}
            pauseAction={
              <Button variant="primary" onClick={() => setPaused(false)}>
                Resume
              </Button>
            }
            players={<PlayerPip size="sm" compact avatar="MA" />}
            footer={
              <Button style={{ margin: 12 }} onClick={() => setPaused(true)}>
                Pause
              </Button>
            }
          >
            <img src={sampleGames[7]?.cover} alt="" />
          </GameStreamSurface>
        </div>
        <div className={styles.stage}>
          <GameStreamSurface
            aria-label="Waiting game"
            placeholder={
              <Button onClick={() => setPaused(true)}>
                <Gamepad2 size={16} /> Pause the other game
              </Button>
            }
          />
        </div>
      </Specimen>
      <Specimen wide name="SettingsLayout">
        <div className={styles.frame}>
          <SettingsLayout
            sidebar={<NavItem active label="Gameplay" />}
            header={<PanelHeader dense title="Header" />}
            footer={<Button>Footer</Button>}
          >
            {["First", "Second", "Third", "Fourth"].map((name) => (
              <Surface key={name}>
                <Button>{name}</Button>
              </Surface>
            ))}
          </SettingsLayout>
        </div>
      </Specimen>
    </Section>
  );
}
