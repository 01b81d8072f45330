import type { TargetAndTransition } from "motion/react";
import { useReducedMotion } from "motion/react";
import { reducedMotionTransition } from "./presets.ts";

export function useMotionTransition(): typeof reducedMotionTransition | undefined {
  return useReducedMotion() ? reducedMotionTransition : undefined;
}

interface MotionPreset {
  initial: TargetAndTransition;
  animate: TargetAndTransition;
  exit?: TargetAndTransition;
}

/** The properties that make a motion element play the preset, or jump when motion is unwanted. */
export function useMotionPreset({ initial, animate, exit }: MotionPreset) {
  const transition = useMotionTransition();
  if (!transition) return { initial, animate, exit };
  // A state's own transition would win over the element's.
  return {
    initial,
    animate: { ...animate, transition },
    exit: exit && { ...exit, transition },
  };
}
