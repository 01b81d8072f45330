/*
 * Keeps the newest local input frame and compares it with the relay's frame clock to fill the
 * tracker. Input frames come in through markLocalInputFrame; a report refreshes the comparison
 * first and then consumes what the tracker has gathered.
 */
import {
  type NetplayNetworkReport,
  type RoomStateMachine,
  RuntimeTelemetryTracker,
  StateHashReporter,
} from "@retrovane/netplay-sdk";

/** How a room's game keeps up with the relay, for its reports. */
export class DesktopNetplayRuntimeTelemetryService {
  readonly runtimeTelemetryTracker = new RuntimeTelemetryTracker();
  readonly stateHashReporter = new StateHashReporter();
  private latestLocalInputFrame = 0;

  constructor(private readonly roomStateMachine: RoomStateMachine) {}

  getLatestLocalInputFrame(): number {
    return this.latestLocalInputFrame;
  }

  markLocalInputFrame(frame: number): void {
    // A late, lower frame can't turn the count back: after 105, a 103 leaves 105.
    this.latestLocalInputFrame = Math.max(this.latestLocalInputFrame, frame);
    this.roomStateMachine.frameClock.markLocalFrame(this.latestLocalInputFrame);
  }

  refreshFrameTelemetry(): void {
    const tracker = this.runtimeTelemetryTracker;
    const { catchUp, serverFrame } = this.roomStateMachine.frameClock.snapshot();
    const lead = this.latestLocalInputFrame - serverFrame;
    tracker.markLocalFrame(this.latestLocalInputFrame);
    // With local 105 and server 103 the prediction is 2. With local 100 it is 0, and 3 catch-up
    // frames are recorded if the clock is catching up. Until the server frame is above 0 the
    // prediction is null.
    tracker.setPredictionFrames(serverFrame > 0 ? Math.max(0, lead) : null);
    if (catchUp && lead < 0) tracker.recordCatchUpFrames(-lead);
  }

  consumeNetworkReport(): NetplayNetworkReport {
    this.refreshFrameTelemetry();
    return this.runtimeTelemetryTracker.consume().network;
  }

  reset(): void {
    this.latestLocalInputFrame = 0;
    this.runtimeTelemetryTracker.reset();
    this.stateHashReporter.reset();
  }
}
