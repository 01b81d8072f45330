/** What one player does during one frame. */
export interface NetplayInputFrame {
  frame: number;
  /** Bytes that only the players' runners read. */
  payload: number[];
  playerIndex: number;
}
