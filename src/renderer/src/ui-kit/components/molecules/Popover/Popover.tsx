/*
 * Opens a panel from a trigger element, in a portal or in place. Clicks on the trigger, Escape,
 * presses outside and Tab leaving the panel all change the one open state. React passes events
 * from a portal to its React parent, so the wrapper hears those of the panel though it lies
 * elsewhere in the document; telling inside from outside and the Tab order both rest on this.
 */
import type { KeyboardEvent, MouseEventHandler, ReactElement, ReactNode } from "react";
import { cloneElement, useCallback, useId, useLayoutEffect, useRef } from "react";
import { useControllableState } from "../../../hooks/useControllableState.ts";
import { useOutsideMouseDown } from "../../../hooks/useOutsideMouseDown.ts";
import { usePopupStyle } from "../../../hooks/usePopupStyle.ts";
import { classNames } from "../../../utils/class-names.ts";
import type { Anchor, PopoverPlacement, Viewport } from "../../../utils/popup-placement.ts";
import { placePopover } from "../../../utils/popup-placement.ts";
import { returnFocus } from "../../../utils/return-focus.ts";
import { Popup } from "../../Popup.tsx";
import styles from "./Popover.module.css";
import { moveFocusThroughPanel } from "./panel-tab-order.ts";

interface PopoverProps {
  /**
   * Cloned to receive an id, ARIA attributes and a click handler, so its component has to pass
   * these on to a DOM element.
   */
  trigger: ReactElement<{ id?: string; onClick?: MouseEventHandler<HTMLElement> }>;
  children?: ReactNode;
  open?: boolean;
  defaultOpen?: boolean;
  onOpenChange?: (open: boolean) => void;
  placement?: PopoverPlacement;
  width?: number | string;
  className?: string;
  panelClassName?: string;
  closeOnOutside?: boolean;
  closeOnEscape?: boolean;
  portal?: boolean;
}

export function Popover({
  trigger,
  children,
  open: controlledOpen,
  defaultOpen = false,
  onOpenChange,
  placement = "bottom-start",
  width,
  className,
  panelClassName,
  closeOnOutside = true,
  closeOnEscape = true,
  portal = true,
}: PopoverProps) {
  const panelId = useId();
  // The trigger keeps its own id if it has one. The panel is labelled by this id, and the trigger
  // is looked up by it when the focus goes back.
  const triggerId = trigger.props.id ?? `${panelId}-trigger`;
  const wrapperRef = useRef<HTMLSpanElement>(null);
  const panelRef = useRef<HTMLDivElement>(null);
  // The latest press that React passed to the wrapper. It is a ref because the outside listener
  // needs it during the same event, before any render.
  const lastPressInside = useRef<Event>(null);
  const [open, setOpen] = useControllableState({
    value: controlledOpen,
    defaultValue: defaultOpen,
    onChange: onOpenChange,
  });

  const close = useCallback(() => setOpen(false), [setOpen]);
  const closeUnlessInside = useCallback(
    (event: MouseEvent) => {
      // A press in a portalled panel lies outside the wrapper's DOM, so the event itself is
      // compared. This relies on the capture handler below having seen it first.
      if (event !== lastPressInside.current) close();
    },
    [close],
  );
  useOutsideMouseDown(wrapperRef, open && closeOnOutside, closeUnlessInside);

  // The panel's width is undefined until the panel has been drawn.
  const place = useCallback(
    (anchor: Anchor, viewport: Viewport) =>
      placePopover(anchor, viewport, placement, width, panelRef.current?.offsetWidth),
    [placement, width],
  );
  const portalStyle = usePopupStyle(open && portal, wrapperRef, place);

  // Runs before the browser paints, while the closing panel can still hold the focus. A focus that
  // has already moved elsewhere is left alone.
  useLayoutEffect(() => {
    const focusWouldBeLost = !open && panelRef.current?.contains(document.activeElement);
    if (focusWouldBeLost) returnFocus(document.getElementById(triggerId));
  }, [open, triggerId]);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hears what happens in its trigger and panel
    <span
      ref={wrapperRef}
      className={classNames(styles.popover, className)}
      // Reached also by presses in lists that the panel's controls draw elsewhere.
      onMouseDownCapture={(event) => {
        lastPressInside.current = event.nativeEvent;
      }}
      onKeyDown={(event: KeyboardEvent) => {
        // A panel drawn in place already stands behind its trigger in the Tab order, so only a
        // portalled one needs help.
        if (!open || !portal || !panelRef.current) return;
        const trigger = document.getElementById(triggerId);
        const isLeft = moveFocusThroughPanel(event, panelRef.current, trigger);
        // With `closeOnOutside` off, the panel stays open when Tab leaves it too.
        if (isLeft && closeOnOutside) close();
      }}
    >
      {cloneElement(trigger, {
        id: triggerId,
        "aria-controls": open ? panelId : undefined,
        "aria-expanded": open,
        "aria-haspopup": "dialog",
        onClick: (event: React.MouseEvent<HTMLElement>) => {
          trigger.props.onClick?.(event);
          // The trigger's own handler runs first and can keep the panel as it is with
          // preventDefault.
          if (!event.defaultPrevented) setOpen(!open);
        },
      } as typeof trigger.props)}
      <Popup
        open={open}
        ref={panelRef}
        portal={portal}
        onEscape={closeOnEscape ? close : undefined}
        id={panelId}
        role="dialog"
        aria-labelledby={triggerId}
        className={classNames(styles.panel, portal ? styles.layer : styles.inline, panelClassName)}
        data-placement={placement}
        style={{ width, ...(portal && portalStyle) }}
      >
        {children}
      </Popup>
    </span>
  );
}
