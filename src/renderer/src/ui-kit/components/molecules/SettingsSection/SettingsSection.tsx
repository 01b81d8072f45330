/*
 * Frames a group of settings: a header with icon, title, description and actions, and the children
 * below it. It keeps no state; the surface's other props are spread last, so a caller can replace
 * the padding.
 */
import type { ReactNode } from "react";
import { classNames } from "../../../utils/class-names.ts";
import type { SurfaceProps } from "../../atoms/Surface/Surface.tsx";
import { Surface } from "../../atoms/Surface/Surface.tsx";
import { isGiven } from "../../Slot.tsx";
import { PanelHeader } from "../PanelHeader/PanelHeader.tsx";
import styles from "./SettingsSection.module.css";

/**
 * The title is left out of the surface's props because here it goes to the header.
 */
interface SettingsSectionProps extends Omit<SurfaceProps, "title"> {
  icon?: ReactNode;
  title?: ReactNode;
  description?: ReactNode;
  actions?: ReactNode;
}

export function SettingsSection({
  icon,
  title,
  description,
  actions,
  className,
  children,
  ...rest
}: SettingsSectionProps) {
  // Without a description the header is drawn dense.
  return (
    <Surface padding="none" className={classNames(styles.section, className)} {...rest}>
      <PanelHeader
        className={styles.header}
        dense={!isGiven(description)}
        icon={icon}
        title={title}
        subtitle={description}
        actions={actions}
      />
      <div data-settings-rows="">{children}</div>
    </Surface>
  );
}
