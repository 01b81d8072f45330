/*
 * Draws a pause menu over a game's picture, from fixed sample data. The state is the label of the
 * chosen entry, which marks that entry in the menu; the save slots beside it stay the same
 * whatever is chosen. The picture and the previews of the filled slots are taken from the sample
 * games by index, while slot titles, times and counts are written out and must be kept in step by
 * hand.
 */
import { Camera, Disc3, Gamepad2, Gauge, LogOut, Play, RotateCcw, Save, Wand2 } from "lucide-react";
import { useState } from "react";
import {
  AppBody,
  AppShell,
  Button,
  Divider,
  FormRow,
  GameStreamSurface,
  MenuItem,
  PanelHeader,
  Pill,
  SaveSlot,
  Select,
  StatItem,
  Surface,
} from "../../src/ui-kit/index.ts";
import { sampleGames } from "./games.ts";
import styles from "./samples.module.css";
import { TitleBar } from "./TitleBar.tsx";

/**
 * The label is both the key and the value that the selection compares, so labels must differ. The
 * other fields are spread into MenuItem as they are: Cheats brings a meta text, Resume a shortcut,
 * Controllers neither.
 */
const actions = [
  { label: "Resume", icon: <Play size={16} />, shortcut: "Esc" },
  { label: "Save states", icon: <Save size={16} />, shortcut: "F5" },
  { label: "Cheats", icon: <Wand2 size={16} />, meta: "2 on" },
  { label: "Controllers", icon: <Gamepad2 size={16} /> },
  { label: "Change disc", icon: <Disc3 size={16} />, meta: "1 / 2" },
  { label: "Screenshot", icon: <Camera size={16} />, shortcut: "F12" },
];

/**
 * Value and label are the same text, so the select's default has to be spelled exactly "1 x", with
 * the space.
 */
const speeds = ["0.5 x", "1 x", "1.5 x", "2 x", "4 x"].map((label) => ({ value: label, label }));

export function PauseMenuSample() {
  // Must equal a label in actions, or no entry is marked at first. Restart and Quit game stand
  // outside that list and never become selected.
  const [selected, setSelected] = useState("Save states");
  // Undefined if there are fewer than four games, hence the optional access below. The subtitle
  // names the console and the time played by hand, so another index needs it changed too.
  const game = sampleGames[3];

  // Filled slots are numbered index + 1, and their covers come from games 3 + index * 9, that is
  // 3, 12 and 21: slot 1 shows the paused game's own. Titles and times are paired by position, so
  // a fourth title would find no time, and would share the number 4 with the first empty slot.
  // Three filled slots and the empty 4, 5 and 6 make the "3 of 6 used" above them.
  return (
    <AppShell titleBar={<TitleBar />} pixelStrip={false}>
      <AppBody>
        <GameStreamSurface aria-label="Game" showBadge={false} className={styles.gameFrame}>
          <img src={game?.cover} alt="" />
          {/* Not modal: lists drawn elsewhere belong to it too. */}
          <div role="dialog" aria-label="Pause menu" className={styles.menuScene}>
            <div className={styles.menuPanel}>
              <PanelHeader
                eyebrow="Paused"
                title={game?.title}
                subtitle="PlayStation, 2 h 14 min played"
              />
              <Surface tone="elevated" padding="sm">
                {actions.map(({ label, ...item }) => (
                  <MenuItem
                    key={label}
                    {...item}
                    label={label}
                    selected={label === selected}
                    onClick={() => setSelected(label)}
                  />
                ))}
                <Divider />
                <MenuItem tone="warning" icon={<RotateCcw size={16} />} label="Restart" />
                <MenuItem tone="danger" icon={<LogOut size={16} />} label="Quit game" />
              </Surface>
            </div>
            <Surface tone="elevated" className={styles.menuPanel}>
              <PanelHeader
                dense
                icon={<Save size={18} />}
                title="Save states"
                subtitle="Pick a slot to save into, or to go on from."
                actions={<Pill variant="violet">3 of 6 used</Pill>}
              />
              <div className={styles.slots}>
                {["Harbour, act 2", "Before the storm", "Lighthouse key"].map((title, index) => (
                  <SaveSlot
                    key={title}
                    slot={index + 1}
                    title={title}
                    meta={["Today, 19:52", "Today, 18:30", "Yesterday, 22:07"][index]}
                    previewImageSrc={sampleGames[3 + index * 9]?.cover}
                    badge={index === 0 ? "Latest" : undefined}
                    active={index === 0}
                  />
                ))}
                {[4, 5, 6].map((slot) => (
                  <SaveSlot
                    key={slot}
                    empty
                    slot={slot}
                    title="Empty slot"
                    meta="Saves here"
                    tone="default"
                    preview={<Save size={18} />}
                  />
                ))}
              </div>
              <div className={styles.buttons}>
                <Button size="lg" variant="primary">
                  <Play size={16} /> Load
                </Button>
                <Button size="lg">
                  <Save size={16} /> Save here
                </Button>
              </div>
              <Surface padding="none">
                <FormRow
                  label="Speed"
                  hint="For this session only."
                  control={
                    <Select aria-label="Speed" size="md" options={speeds} defaultValue="1 x" />
                  }
                />
              </Surface>
              <div style={{ display: "flex" }}>
                <StatItem value="60" label="Frames a second" accent="green" />
                <StatItem value="2:14" label="Hours played" />
                <StatItem value="31" label="Saves" accent="violet" />
                <StatItem value={<Gauge size={22} />} label="Full speed" accent="cyan" />
              </div>
            </Surface>
          </div>
        </GameStreamSurface>
      </AppBody>
    </AppShell>
  );
}
