import { MotionGlobalConfig } from "motion/react";

// Test files without a real browser import this: there, a cancelled animation counts as an error.
MotionGlobalConfig.skipAnimations = true;
