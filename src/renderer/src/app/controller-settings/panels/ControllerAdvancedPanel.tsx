/*
 * Renders the advanced stick and menu-button settings as a stack of cards. Values are read from
 * the settings hook, and every control writes back through one local helper, which merges a
 * partial change into the stored advanced settings. The left stick has three related numbers: one
 * overall sensitivity and one per axis. While the axes are linked, the two axis sliders are not
 * rendered, so the overall slider and the link toggle have to keep the axis values in step with
 * the overall one.
 */
import { type ControllerAdvancedInputSettings, sensitivityRange } from "@retrovane/shared/input";
import type { ReactNode } from "react";
import { Badge, Select, Slider, Toggle } from "../../../ui-kit/index.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import styles from "../controller-settings.module.css";
import { useControllerSettings } from "../useControllerSettings.ts";
import { PanelTitle } from "./ControllerHelpPopover.tsx";

/**
 * The label repeats the number as text, so a changed value needs both places edited. The card
 * prints the stored value itself, so a stored number outside these three still shows at the top of
 * the card.
 */
const deadzoneOptions = [
  { label: "Tight - 0.12", value: 0.12 },
  { label: "Balanced - 0.18", value: 0.18 },
  { label: "Forgiving - 0.25", value: 0.25 },
];
/**
 * Larger values mean the stick must travel further before a direction counts, so "Light" at 0.45
 * reacts sooner than "Firm" at 0.65.
 */
const axisThresholdOptions = [
  { label: "Light - 0.45", value: 0.45 },
  { label: "Balanced - 0.55", value: 0.55 },
  { label: "Firm - 0.65", value: 0.65 },
];

export function ControllerAdvancedPanel() {
  const { controllerSettings } = useApplication();
  const { advanced } = useControllerSettings();
  const {
    axisThreshold,
    deadzone,
    leftStickHorizontalSensitivity,
    leftStickSensitivity,
    leftStickSensitivityLinked: isLinked,
    leftStickVerticalSensitivity,
    menuButtonOpensOnRelease,
  } = advanced;
  // Builds the new settings from the value handed to the updater, not from the rendered copy, and
  // spreads twice so that sibling settings and untouched advanced fields survive. Passing {
  // deadzone: 0.25 } replaces just that field.
  const change = (changes: Partial<ControllerAdvancedInputSettings>) =>
    controllerSettings.change((settings) => ({
      ...settings,
      advanced: { ...settings.advanced, ...changes },
    }));
  // Gives both axes the same number. The overall slider spreads this in whether or not the axes
  // are linked, so moving it to 1.2 sets all three values to 1.2 and replaces separate axis
  // tuning. Switching the link on copies the overall value to both axes; switching it off spreads
  // false, which adds nothing, so the axes start from the values they already had.
  const both = (value: number) => ({
    leftStickHorizontalSensitivity: value,
    leftStickVerticalSensitivity: value,
  });
  return (
    <>
      <PanelTitle title="Advanced Controller Feel" />
      <div className={styles.cards}>
        <AdvancedSetting
          title="Stick deadzone"
          description="Small analog drift is ignored before a stick direction is considered pressed."
          value={deadzone}
        >
          <Select
            aria-label="Stick deadzone"
            size="md"
            width="100%"
            options={deadzoneOptions}
            value={deadzone}
            onChange={(value) => change({ deadzone: value })}
          />
        </AdvancedSetting>
        <AdvancedSetting
          title="Stick direction sensitivity"
          description="Stick directions start after the stick moves this far."
          value={axisThreshold}
        >
          <Select
            aria-label="Stick direction sensitivity"
            size="md"
            width="100%"
            options={axisThresholdOptions}
            value={axisThreshold}
            onChange={(value) => change({ axisThreshold: value })}
          />
        </AdvancedSetting>
        <SensitivitySetting
          title="Left stick sensitivity"
          description="Scales the left stick evenly before the core receives it."
          value={leftStickSensitivity}
          onChange={(value) => change({ ...both(value), leftStickSensitivity: value })}
        />
        <AdvancedSetting
          title="Linked stick axes"
          description="Keep horizontal and vertical left-stick tuning together."
          value={isLinked}
        >
          <Toggle
            aria-label="Link left-stick axes"
            on={isLinked}
            onChange={(on) =>
              change({ ...(on && both(leftStickSensitivity)), leftStickSensitivityLinked: on })
            }
          />
        </AdvancedSetting>
        {!isLinked && (
          <>
            <SensitivitySetting
              title="Horizontal sensitivity"
              description="Fine tune left and right movement when axes are unlocked."
              value={leftStickHorizontalSensitivity}
              onChange={(value) => change({ leftStickHorizontalSensitivity: value })}
            />
            <SensitivitySetting
              title="Vertical sensitivity"
              description="Fine tune up and down movement when axes are unlocked."
              value={leftStickVerticalSensitivity}
              onChange={(value) => change({ leftStickVerticalSensitivity: value })}
            />
          </>
        )}
        <AdvancedSetting
          title="Menu button behavior"
          description="Tap Menu to pause. Hold Menu with another button for shortcuts."
          value={menuButtonOpensOnRelease}
        >
          <Toggle
            aria-label="Open menu on button release"
            on={menuButtonOpensOnRelease}
            onChange={(on) => change({ menuButtonOpensOnRelease: on })}
          />
        </AdvancedSetting>
      </div>
    </>
  );
}

interface AdvancedSettingProps {
  children: ReactNode;
  description: string;
  title: string;
  value: boolean | number;
}

function AdvancedSetting({ children, description, title, value }: AdvancedSettingProps) {
  // The type test comes before the truth test so that a numeric 0 prints as "0" and not as "Off".
  // For example, 0.18 gives "0.18" and true gives "Enabled".
  const valueLabel = typeof value === "number" ? `${value}` : value ? "Enabled" : "Off";
  return (
    <section aria-label={title} className={styles.inputCard}>
      <div className={styles.cardHeader}>
        <div className={styles.lines}>
          <small>{valueLabel}</small>
          <h4>{title}</h4>
        </div>
        <Badge>Active</Badge>
      </div>
      <p className={styles.description}>{description}</p>
      {children}
    </section>
  );
}

/**
 * Wraps a slider in the common card. The props type drops the card's boolean-or-number value and
 * adds it back as a plain number, because the slider cannot take a boolean. The slider's bounds
 * and the two outer scale marks both come from sensitivityRange, so they change together, while
 * the "1x" mark is fixed text.
 */
function SensitivitySetting({
  onChange,
  ...setting
}: Omit<AdvancedSettingProps, "children" | "value"> & {
  onChange(value: number): void;
  value: number;
}) {
  return (
    <AdvancedSetting {...setting}>
      <div className={styles.slider}>
        <Slider
          aria-label={setting.title}
          {...sensitivityRange}
          value={setting.value}
          onValueChange={onChange}
        />
        <span aria-hidden="true">
          <span>{sensitivityRange.min}x</span>
          <span>1x</span>
          <span>{sensitivityRange.max}x</span>
        </span>
      </div>
    </AdvancedSetting>
  );
}
