/**
 * Describes a window's focus and whether it is maximized.
 */
export interface DesktopWindowStateSnapshot {
  isFocused: boolean;
  isMaximized: boolean;
}
