/*
 * Fills a settings window with sample content and shows it open on top of the library sample. The
 * values that can be changed live in React state here and go no further: a control calls its
 * setter, the component renders again, and the new value comes back down as a prop. The shader,
 * output and folder fields get only a default value, so this component never learns what was
 * picked in them. The muted switch is the one value that reaches two places, its own toggle and
 * the volume row for games.
 */
import {
  Cloud,
  Gamepad2,
  HardDrive,
  Info,
  Library,
  Mic,
  Monitor,
  Music,
  Speaker,
  Tv,
  Volume2,
} from "lucide-react";
import { useState } from "react";
import {
  Button,
  FormRow,
  Input,
  Modal,
  NavItem,
  PanelHeader,
  Pill,
  ProgressBar,
  SegmentedButtonToggle,
  Select,
  SettingsLayout,
  SettingsSection,
  SidebarSection,
  Toggle,
  VolumeRow,
} from "../../src/ui-kit/index.ts";
import { LibrarySample } from "./LibrarySample.tsx";
import styles from "./samples.module.css";

/**
 * The first entry is drawn as the active page, and the panel header repeats its title and icon by
 * hand, so a new first entry needs a matching header. Labels also serve as React keys and must
 * stay unique.
 */
const pages = [
  { label: "Audio and video", icon: <Monitor size={16} /> },
  { label: "Gameplay", icon: <Gamepad2 size={16} /> },
  { label: "Library", icon: <Library size={16} /> },
  { label: "BIOS files", icon: <HardDrive size={16} /> },
  { label: "Backups", icon: <Cloud size={16} /> },
  { label: "About", icon: <Info size={16} /> },
];

/**
 * The value is what the scaling state holds, so the starting state "fit" has to be one of these
 * values. Labels can be reworded freely.
 */
const scalings = [
  { value: "fit", label: "Fit window" },
  { value: "integer", label: "Whole steps" },
  { value: "stretch", label: "Stretch" },
];

/**
 * Here the label doubles as the value: "Soft glow" becomes { value: "Soft glow", label: "Soft
 * glow" }. Rewording "Scanlines" therefore also means changing the default value of the shader
 * select, which names it.
 */
const shaders = ["None", "Soft glow", "Scanlines", "Handheld grid", "Curved tube"].map((label) => ({
  value: label,
  label,
}));

export function SettingsSample() {
  // Starts open so that the window is there on the first render. Closing leaves the library sample
  // alone on the page until this component is mounted again.
  const [open, setOpen] = useState(true);
  // Drives the games row only. The voice row is held at 40 with a handler that does nothing, so
  // the value passed to it stays the same.
  const [volume, setVolume] = useState(72);
  const [scaling, setScaling] = useState("fit");
  // Keys are the names that toggle() accepts; a switch has to be added here before a row can use
  // it.
  const [switches, setSwitches] = useState({ muted: false, clock: true, smooth: true });
  // Builds a switch bound to one key. The spread copies the other switches before the computed key
  // overwrites its own, since setState replaces the whole object: toggle("smooth", ...) turned off
  // gives { muted: false, clock: true, smooth: false }. The label goes to aria-label because the
  // visible text belongs to the surrounding row.
  const toggle = (name: keyof typeof switches, label: string) => (
    <Toggle
      aria-label={label}
      on={switches[name]}
      onChange={(on) => setSwitches({ ...switches, [name]: on })}
    />
  );

  // The fragment keeps the library and the window as siblings, so closing the window does not
  // unmount the library behind it.
  return (
    <>
      <LibrarySample />
      <Modal
        open={open}
        onClose={() => setOpen(false)}
        title="Settings"
        width="min(1040px, 100%)"
        className={styles.settings}
        bodyClassName={styles.settingsBody}
      >
        <SettingsLayout
          sidebar={
            <SidebarSection>
              {pages.map(({ label, icon }, index) => (
                <NavItem key={label} icon={icon} label={label} active={index === 0} />
              ))}
            </SidebarSection>
          }
          header={
            <PanelHeader
              dense
              icon={<Monitor size={18} />}
              title="Audio and video"
              subtitle="How games look and sound on this computer."
              actions={<Pill variant="green">Saved</Pill>}
            />
          }
          footer={
            <div className={styles.buttons}>
              <Button size="md" variant="primary">
                Done
              </Button>
              <Button size="md">Restore defaults</Button>
            </div>
          }
        >
          <SettingsSection
            icon={<Tv size={17} />}
            title="Picture"
            description="Applies to every game that has no choice of its own."
          >
            <FormRow
              label="Scaling"
              hint="How a small picture fills a large window."
              control={
                <SegmentedButtonToggle
                  ariaLabel="Scaling"
                  options={scalings}
                  value={scaling}
                  onChange={setScaling}
                />
              }
            />
            <FormRow
              label="Shader"
              hint="Gives the picture the look of an older screen."
              control={
                <Select aria-label="Shader" size="md" options={shaders} defaultValue="Scanlines" />
              }
            />
            <FormRow
              label="Smooth motion"
              hint="Draws each frame when the screen is ready for it."
              control={toggle("smooth", "Smooth motion")}
            />
          </SettingsSection>
          <SettingsSection icon={<Volume2 size={17} />} title="Sound">
            <FormRow
              label="Output"
              control={
                <Select
                  aria-label="Output"
                  size="md"
                  width={240}
                  defaultValue="speakers"
                  options={[
                    { value: "speakers", label: "Built-in speakers" },
                    { value: "headset", label: "Headset" },
                  ]}
                />
              }
            />
            <VolumeRow
              active={!switches.muted}
              muted={switches.muted}
              icon={<Music size={15} />}
              label="Games"
              description="Music and effects"
              value={volume}
              onValueChange={setVolume}
            />
            <VolumeRow
              icon={<Mic size={15} />}
              iconTone="green"
              tone="green"
              label="Voice"
              description="Other players"
              value={40}
              onValueChange={() => {}}
            />
            <FormRow
              label="Mute in the background"
              control={toggle("muted", "Mute in the background")}
            />
          </SettingsSection>
          <SettingsSection icon={<Speaker size={17} />} title="Recording">
            <FormRow
              label="Folder"
              control={<Input aria-label="Folder" defaultValue="~/Videos/Retrovane" />}
            />
            <FormRow
              stacked
              label="Disk space"
              control={
                <ProgressBar
                  style={{ flex: 1 }}
                  aria-label="Disk space"
                  value={38}
                  meta="38 of 100 GB"
                  label="Clips"
                  tone="cyan"
                />
              }
            />
          </SettingsSection>
        </SettingsLayout>
      </Modal>
    </>
  );
}
