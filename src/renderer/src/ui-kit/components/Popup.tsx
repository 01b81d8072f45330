import { AnimatePresence, motion } from "motion/react";
import type { ComponentProps, RefObject } from "react";
import { useState } from "react";
import { createPortal } from "react-dom";
import { useEscapeKey } from "../hooks/useEscapeKey.ts";
import { popoverMotion } from "../motion/presets.ts";
import { useMotionPreset } from "../motion/useMotionTransition.ts";
import { DropdownCanvas } from "./atoms/DropdownCanvas/DropdownCanvas.tsx";

interface PopupProps extends Omit<ComponentProps<typeof motion.div>, "ref"> {
  open: boolean;
  ref: RefObject<HTMLDivElement | null>;
  /** Drawn at the end of the document, where nothing cuts it off. */
  portal?: boolean;
  onEscape?: ((event: KeyboardEvent) => void) | undefined;
}

/** The panel of a list or menu, which comes and goes with a short motion. */
export function Popup(props: PopupProps) {
  const { open } = props;
  const [isOpenFromStart] = useState(open);
  const [wasOpened, setWasOpened] = useState(open);
  if (open && !wasOpened) setWasOpened(true);
  // Most are never opened: a page can have hundreds of menus.
  return wasOpened ? <UsedPopup {...props} appears={!isOpenFromStart} /> : null;
}

function UsedPopup(props: PopupProps & { appears: boolean }) {
  const { appears, open, ref, portal = true, onEscape, ...rest } = props;
  useEscapeKey(open, onEscape, ref);
  const panelMotion = useMotionPreset(popoverMotion);
  const panel = (
    <AnimatePresence initial={appears}>
      {open && <DropdownCanvas as={motion.div} ref={ref} {...rest} {...panelMotion} />}
    </AnimatePresence>
  );
  return portal ? createPortal(panel, document.body) : panel;
}
