import { AnimatePresence, motion } from "motion/react";
import type { ComponentProps, RefObject } from "react";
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
export function Popup({ open, ref, portal = true, onEscape, ...rest }: PopupProps) {
  useEscapeKey(open, onEscape, ref);
  const panelMotion = useMotionPreset(popoverMotion);
  const panel = (
    <AnimatePresence initial={false}>
      {open && <DropdownCanvas as={motion.div} ref={ref} {...rest} {...panelMotion} />}
    </AnimatePresence>
  );
  return portal ? createPortal(panel, document.body) : panel;
}
