import type { NetplayEpochs, NetplayInputFrame } from "@retrovane/netplay-sdk";

/** Nobody gets further ahead of a game that hasn't started. */
const maxEarlyInputs = 128;

/** The other players' inputs that come before our game has started; nobody sends them again. */
export class EarlyInputs {
  private inputs: (NetplayEpochs & { input: NetplayInputFrame })[] = [];

  keep(message: NetplayEpochs & { input: NetplayInputFrame }): void {
    const { input, roomEpoch, sessionEpoch } = message;
    this.inputs = this.inputs.filter(
      (kept) => kept.roomEpoch === roomEpoch && kept.sessionEpoch === sessionEpoch,
    );
    if (this.inputs.length < maxEarlyInputs) this.inputs.push({ input, roomEpoch, sessionEpoch });
  }

  /** Those of the session that starts now, in the order in which they came. */
  take({ roomEpoch, sessionEpoch }: NetplayEpochs, startFrame: number): NetplayInputFrame[] {
    const { inputs } = this;
    this.inputs = [];
    return inputs
      .filter((kept) => kept.roomEpoch === roomEpoch && kept.sessionEpoch === sessionEpoch)
      .map(({ input }) => input)
      .filter(({ frame }) => frame >= startFrame);
  }
}
