/*
 * Draws the gameplay page: autosave and resume, the speed a game starts with, and whether applied
 * cheats start enabled. The fields belong to the "gameplay" record, and a control sends just its
 * own field to `change`. The autosave rows depend on one another: autosave governs the resume
 * switch and the timing, resume governs the resume behavior, and the timing governs the interval.
 * A row that doesn't apply is disabled rather than hidden, and its stored value isn't rewritten.
 */
import { desktopGameSpeeds, shortestAutosaveIntervalSeconds } from "@retrovane/shared/settings";
import { Gauge, Save, WandSparkles } from "lucide-react";
import { FormRow, NumberInput, SettingsSection } from "../../../ui-kit/index.ts";
import { ChoiceRow, SelectRow, SwitchRow } from "../SettingRows.tsx";
import { useAppSettingsSection } from "../useAppSettingsSection.ts";

/**
 * Drops a single leading zero from the label alone: "0.5" would read ".5", while "1.5" and "10"
 * stay as they are. The value keeps its zero, because it has to match the stored setting.
 */
const gameSpeeds = desktopGameSpeeds.map((value) => ({ label: value.replace(/^0/, ""), value }));

/**
 * The interval can be edited with "intervalOnly" and "exitAndInterval", not with "exitOnly". Its
 * onCommit raises a number that is too low before it is stored: if the shortest interval were 30,
 * a commit of 5 would store 30 and a commit of 45 would store 45.
 */
export function GameplaySettingsPage() {
  const [gameplay, change] = useAppSettingsSection("gameplay", "Gameplay settings");
  const { autosaveEnabled } = gameplay;
  // Shows resume as off while autosave is off, without touching the stored resumeFromAutosave. If
  // that is true when autosave is switched off, the switch shows false, and switching autosave on
  // again brings the old choice back. The resume behavior row hangs on this combined value, so it
  // is disabled when either switch is off.
  const canResume = autosaveEnabled && gameplay.resumeFromAutosave;
  return (
    <>
      <SettingsSection
        icon={<Save size={17} />}
        title="Autosave & Resume"
        description="Default save behavior for every game unless a ROM overrides it later."
      >
        <SwitchRow
          label="Autosave"
          hint="Keep a managed rolling save that can be resumed later."
          value={autosaveEnabled}
          onChange={(on) => change({ autosaveEnabled: on })}
        />
        <SwitchRow
          label="Resume from autosave"
          hint="Offer the latest autosave when launching a game."
          disabled={!autosaveEnabled}
          value={canResume}
          onChange={(resumeFromAutosave) => change({ resumeFromAutosave })}
        />
        <ChoiceRow
          label="Resume behavior"
          hint="Ask first keeps launch explicit; always resume jumps straight back in."
          disabled={!canResume}
          labels={{ askFirst: "Ask first", always: "Always resume" }}
          value={gameplay.resumeBehavior}
          onChange={(resumeBehavior) => change({ resumeBehavior })}
        />
        <ChoiceRow
          label="Autosave timing"
          hint="Choose whether autosave only happens on exit or also during play."
          disabled={!autosaveEnabled}
          labels={{
            exitOnly: "On exit only",
            intervalOnly: "Every interval",
            exitAndInterval: "Exit + interval",
          }}
          value={gameplay.autosaveTiming}
          onChange={(autosaveTiming) => change({ autosaveTiming })}
        />
        <FormRow
          label="Autosave interval"
          hint="Used when interval autosaves are enabled."
          control={
            <>
              <NumberInput
                aria-label="Autosave interval"
                disabled={!autosaveEnabled || gameplay.autosaveTiming === "exitOnly"}
                min={shortestAutosaveIntervalSeconds}
                step={15}
                value={gameplay.autosaveIntervalSeconds}
                onCommit={(seconds) =>
                  change({
                    autosaveIntervalSeconds: Math.max(shortestAutosaveIntervalSeconds, seconds),
                  })
                }
              />
              seconds
            </>
          }
        />
      </SettingsSection>
      <SettingsSection
        icon={<Gauge size={17} />}
        title="Session Startup"
        description="Defaults for game launch behavior that are not core-specific."
      >
        <SelectRow
          label="Default game speed"
          hint="Speed used when a game starts."
          options={gameSpeeds}
          value={gameplay.defaultGameSpeed}
          onChange={(defaultGameSpeed) => change({ defaultGameSpeed })}
        />
      </SettingsSection>
      <SettingsSection
        icon={<WandSparkles size={17} />}
        title="Cheats"
        description="Cheat activation defaults for titles that have saved cheat selections."
      >
        <SwitchRow
          label="Applied cheats start enabled"
          hint="Saved checked cheats become active when the game starts."
          value={gameplay.appliedCheatsStartEnabled}
          onChange={(appliedCheatsStartEnabled) => change({ appliedCheatsStartEnabled })}
        />
      </SettingsSection>
    </>
  );
}
