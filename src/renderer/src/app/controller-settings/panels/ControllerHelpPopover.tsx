/*
 * Provides the heading row used by the settings panels, with an optional help button that opens a
 * short explanation and an optional action at the end.
 */
import { CircleQuestionMark } from "lucide-react";
import { IconButton, Popover, SectionLabel } from "../../../ui-kit/index.ts";
import styles from "../controller-settings.module.css";

interface ControllerHelpPopoverProps {
  body: string;
  title: string;
}

export function ControllerHelpPopover({ body, title }: ControllerHelpPopoverProps) {
  return (
    <Popover
      width={280}
      trigger={
        <IconButton size="sm" aria-label={`Help: ${title}`}>
          <CircleQuestionMark size={14} aria-hidden="true" />
        </IconButton>
      }
    >
      <div className={styles.help}>
        <strong>{title}</strong>
        <p>{body}</p>
      </div>
    </Popover>
  );
}

interface PanelTitleProps {
  action?: React.ReactNode;
  /**
   * The help has its own title, separate from the panel's heading, which also names the help
   * button for screen readers. Leaving it out removes the button.
   */
  help?: ControllerHelpPopoverProps;
  title: string;
}

export function PanelTitle({ action, help, title }: PanelTitleProps) {
  return (
    <div className={styles.titleRow}>
      <SectionLabel withLine role="heading" aria-level={3} className={styles.sectionLabel}>
        {title}
      </SectionLabel>
      {help && <ControllerHelpPopover {...help} />}
      {action}
    </div>
  );
}
