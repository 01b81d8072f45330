import { createStore, type StoreApi } from "zustand/vanilla";

interface LobbyUiState {
  gameSearchQuery: string;
  inviteEmailAddress: string;
  inviteEmailSending: boolean;
  /** The address may be judged: nobody is typing it. */
  inviteEmailTouched: boolean;
  /** In the order in which they were muted. */
  mutedPlayerIndexes: readonly number[];
  startPointModalOpen: boolean;
}

const initialState: LobbyUiState = {
  gameSearchQuery: "",
  inviteEmailAddress: "",
  inviteEmailSending: false,
  inviteEmailTouched: false,
  mutedPlayerIndexes: [],
  startPointModalOpen: false,
};

/** What the player has typed and chosen in this lobby's window, kept while it is closed. */
export class LobbyUi {
  readonly store: StoreApi<LobbyUiState> = createStore(() => initialState);

  setGameSearchQuery = (gameSearchQuery: string): void => this.store.setState({ gameSearchQuery });

  openStartPointModal = (): void => this.store.setState({ startPointModalOpen: true });
  closeStartPointModal = (): void => this.store.setState({ startPointModalOpen: false });

  setInviteEmailAddress = (inviteEmailAddress: string): void =>
    this.store.setState({ inviteEmailAddress, inviteEmailTouched: false });

  touchInviteEmail = (): void => this.store.setState({ inviteEmailTouched: true });

  /** The address goes once the invite is sent. */
  sendInviteEmail = async (send: (address: string) => Promise<boolean>): Promise<void> => {
    const { inviteEmailAddress, inviteEmailSending } = this.store.getState();
    if (inviteEmailSending) return;
    this.store.setState({ inviteEmailSending: true });
    const isSent = await send(inviteEmailAddress.trim());
    this.store.setState({
      inviteEmailSending: false,
      ...(isSent && { inviteEmailAddress: "", inviteEmailTouched: false }),
    });
  };

  togglePeerMuted = (playerIndex: number): void =>
    this.store.setState(({ mutedPlayerIndexes: muted }) => ({
      mutedPlayerIndexes: muted.includes(playerIndex)
        ? muted.filter((index) => index !== playerIndex)
        : [...muted, playerIndex],
    }));

  /** Whoever comes next to these places is somebody else. */
  forgetPeers = (playerIndexes: readonly number[]): void => {
    const { mutedPlayerIndexes: muted } = this.store.getState();
    const mutedPlayerIndexes = muted.filter((index) => !playerIndexes.includes(index));
    if (mutedPlayerIndexes.length < muted.length) this.store.setState({ mutedPlayerIndexes });
  };

  resetTransientState = (): void => this.store.setState(initialState);
}
