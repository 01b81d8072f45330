import type { RunnerEventName, RunnerEvents } from "@retrovane/shared/emulation";

export type SendMessage = <Name extends RunnerEventName>(
  name: Name,
  payload: RunnerEvents[Name],
) => void;

/** The line break in front ends whatever a core may have printed before. */
export const sendMessage: SendMessage = (name, payload) => {
  process.stdout.write(`\n${JSON.stringify({ name, payload })}\n`);
};
