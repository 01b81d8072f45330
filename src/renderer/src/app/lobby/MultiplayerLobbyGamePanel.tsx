/*
 * Lets the host choose the lobby's next game and its starting point, and lets players mark
 * themselves ready. The panel derives one policy from the lobby snapshot and hands it to its
 * parts, so that search, details and buttons agree on what is allowed. Choices go to the lobby,
 * whose store then changes the snapshot and with it the policy. The search text and the open state
 * of the start point dialog live in a separate store for the lobby's interface.
 */
import { findSmallestCover, type LibraryGame } from "@retrovane/shared/library";
import { CircleCheck, CircleX, Database, Play, SlidersHorizontal } from "lucide-react";
import { useMemo } from "react";
import { useStore } from "zustand";
import {
  Badge,
  Button,
  PanelHeader,
  Search,
  type SearchResult,
  selectOnceClicked,
} from "../../ui-kit/index.ts";
import textStyles from "../../ui-kit/styles/text.module.css";
import { LibraryGameCoverArt } from "../library/LibraryGameCoverArt.tsx";
import {
  createLibraryGameGenreLabels,
  getPlatformLabel,
  getSourceKindLabel,
} from "../library/library-game-presentation.ts";
import {
  selectLibraryGames,
  selectPlatformFilters,
  useDesktopHomeModel,
  usePlatformLabels,
} from "../library/useDesktopHomeModel.ts";
import { freshStartLabel } from "../netplay/starting-points.ts";
import { PlatformIcon } from "../platform-icons/PlatformIcon.tsx";
import { useApplication } from "../root/ApplicationContext.ts";
import styles from "./lobby-game.module.css";
import {
  type DesktopMultiplayerLobbyGamePolicy,
  resolveLibraryGameSupport,
  resolveLobbyGamePolicy,
} from "./lobby-game-policy.ts";
import { findLobbyGames } from "./lobby-game-search.ts";
import { MultiplayerLobbyStartPointModal } from "./MultiplayerLobbyStartPointModal.tsx";
import { MultiplayerLobbyTransferPanel } from "./MultiplayerLobbyTransferPanel.tsx";

interface PartProps {
  game: LibraryGame | undefined;
  policy: DesktopMultiplayerLobbyGamePolicy;
}

/** What the lobby plays next, where it begins, and who is ready. */
export function MultiplayerLobbyGamePanel() {
  const { lobby, lobbyUi } = useApplication();
  const snapshot = useStore(lobby.store, (state) => state.snapshot);
  // This flag alone doesn't show the dialog: it also needs a game in the local library and a
  // selected game in the policy, which supplies the core id.
  const isChoosingStart = useStore(lobbyUi.store, ({ startPointModalOpen }) => startPointModalOpen);
  const libraryGames = useDesktopHomeModel(selectLibraryGames);
  const policy = resolveLobbyGamePolicy(snapshot);
  // Stays undefined while nothing is chosen or when the id isn't in this library. The details then
  // fall back on what the lobby knows about the game.
  const game = libraryGames.find(({ id }) => id === snapshot.selectedLocalLibraryGameId);
  return (
    <section aria-label="Game" className={styles.panel}>
      <PanelHeader
        title="Game and start point"
        subtitle={
          policy.isHost
            ? "Choose the local game and save state this lobby will launch."
            : "Player 1 chooses the game and save state this lobby will launch."
        }
      />
      <GameSearch policy={policy} />
      <GameDetails game={game} policy={policy} />
      <GameControls policy={policy} />
      {policy.transfer && <MultiplayerLobbyTransferPanel transfer={policy.transfer} />}
      {isChoosingStart && game && policy.selectedGame && (
        <MultiplayerLobbyStartPointModal coreId={policy.selectedGame.game.coreId} game={game} />
      )}
    </section>
  );
}

/**
 * The query is kept in the store, not in the component, so it outlasts this field being taken off
 * the screen.
 */
function GameSearch({ policy }: Pick<PartProps, "policy">) {
  const { lobby, lobbyUi } = useApplication();
  const query = useStore(lobbyUi.store, (state) => state.gameSearchQuery);
  const libraryGames = useDesktopHomeModel(selectLibraryGames);
  const platforms = useDesktopHomeModel(selectPlatformFilters);
  const platformLabels = usePlatformLabels();
  // Support is worked out for every match, so the list is rebuilt only when the library, the
  // platforms or the query change, not with every change to the lobby.
  const results = useMemo(
    () =>
      findLobbyGames(libraryGames, platformLabels, query).map((game): SearchResult => {
        const label = getPlatformLabel(game, platformLabels);
        const { reason, supported } = resolveLibraryGameSupport(game, platforms);
        // Games that can't be played here stay in the results but are disabled. Their second line
        // gives the reason in place of the file name, so the player sees why.
        return {
          disabled: !supported,
          icon: <PlatformIcon platformId={game.systemId} label={label} />,
          id: game.id,
          imageSrc: game.coverAssetUrl && findSmallestCover(game.coverAssetUrl),
          meta: supported ? getSourceKindLabel(game) : "Unavailable",
          subtitle: `${label} / ${supported ? game.fileName : reason}`,
          title: game.title,
        };
      }),
    [libraryGames, platformLabels, platforms, query],
  );
  return (
    <Search
      wrapperClassName={styles.search}
      aria-label="Choose lobby game"
      placeholder={
        policy.isHost
          ? "Search your library to choose the next game"
          : "Player 1 chooses the next game"
      }
      disabled={!policy.canSelectGame}
      resultsLabel="Library"
      emptyText="No local games match that search."
      results={results}
      value={query}
      onChange={(event) => lobbyUi.setGameSearchQuery(event.target.value)}
      onFocus={({ currentTarget }) => selectOnceClicked(currentTarget)}
      onResultSelect={({ id, title }) => {
        // The field shows the chosen title instead of the letters typed so far. The title becomes
        // the new query too, so the results narrow to it. String is needed because a result's
        // title may be more than plain text.
        lobbyUi.setGameSearchQuery(String(title));
        lobby.selectLibraryGame(id);
      }}
    />
  );
}

/**
 * Describes the selected game from the best source at hand: the local game, then the metadata sent
 * with the lobby's snapshot, then the policy's selected game. A player without the game can thus
 * still see what was chosen.
 */
function GameDetails({ game, policy }: PartProps) {
  const application = useApplication();
  const metadata = useStore(
    application.lobby.store,
    ({ snapshot }) => snapshot.selectedGameMetadata,
  );
  const platformLabels = usePlatformLabels();
  const proposed = policy.selectedGame?.game;
  // A local game shows its platform, its kind of source and at most two genres. Without one, the
  // platform's id stands in for its label, and "Waiting" shows when not even that is known.
  const badges = game
    ? [
        getPlatformLabel(game, platformLabels),
        getSourceKindLabel(game),
        ...createLibraryGameGenreLabels(game).slice(0, 2),
      ]
    : [
        metadata?.systemId ?? proposed?.systemId ?? "Waiting",
        ...(metadata?.genreTags.slice(0, 2) ?? []),
      ];
  const title = game?.title ?? metadata?.title ?? proposed?.title ?? "Choose from your library";
  const startPoint = proposed?.startStateLabel ?? freshStartLabel;
  // Here an empty text must fall through as well, hence || and not ??. A local description of
  // blanks trims to "" and gives way to the metadata, then to the hint.
  const description =
    game?.description.trim() ||
    metadata?.description.trim() ||
    "Pick a matching local game, then every connected player can ready up.";
  return (
    <div className={styles.details}>
      <div className={styles.art}>
        {game ? (
          <LibraryGameCoverArt game={game} />
        ) : metadata?.coverAssetUrl ? (
          <img src={metadata.coverAssetUrl} alt="" />
        ) : (
          "No game"
        )}
      </div>
      <div className={styles.texts}>
        <span className={textStyles.detail}>Selected game</span>
        <h3 className={styles.title} title={title}>
          {title}
        </h3>
        <div className={styles.badges}>
          {badges.map((label) => (
            <Badge key={label}>{label}</Badge>
          ))}
        </div>
        <p className={styles.description} title={description}>
          {description}
        </p>
        <Button
          size="md"
          disabled={!policy.canSelectGame || !game}
          title={`${startPoint}\n${explainStartPoint(policy, game)}`}
          onClick={application.lobbyUi.openStartPointModal}
        >
          <Database size={15} aria-hidden="true" />
          <span className={textStyles.oneLine}>Starting point: {startPoint}</span>
          <SlidersHorizontal size={14} aria-hidden="true" />
          Change
        </Button>
      </div>
    </div>
  );
}

/**
 * Words the button's tooltip by the first obstacle that applies. The order matters: a guest is
 * told about Player 1 even if no game is chosen, and a host hears of a running launch only once
 * there is a game.
 */
function explainStartPoint(
  { canSelectGame, isHost }: DesktopMultiplayerLobbyGamePolicy,
  game: LibraryGame | undefined,
): string {
  if (!isHost) return "Only Player 1 can choose the lobby start point.";
  if (!game) return "Choose a game before selecting the start point.";
  return canSelectGame
    ? "Choose whether this lobby starts fresh or from a save state."
    : "Wait for the current launch to finish before changing the start point.";
}

/**
 * Both readiness buttons depend on the same permission, and the launch button is drawn for the
 * host alone. Whether a launch is possible was already decided in the policy; nothing is checked
 * again here.
 */
function GameControls({ policy }: Pick<PartProps, "policy">) {
  const { lobby } = useApplication();
  const { canLaunchGame, canMarkReady, isHost, launchBlockedReason, launchPending } = policy;
  // A launch under way goes before any other reason. With neither, the button falls back on "Start
  // selected game".
  const launchTitle = launchPending ? "Starting selected game" : launchBlockedReason;
  return (
    <div className={styles.controls}>
      <Button
        size="md"
        active={policy.ownReadinessStatus === "ready"}
        disabled={!canMarkReady}
        onClick={() => lobby.setSelectedGameReadiness("ready")}
      >
        <CircleCheck size={15} aria-hidden="true" />
        Ready Up
      </Button>
      <Button
        size="md"
        disabled={!canMarkReady}
        onClick={() => lobby.setSelectedGameReadiness("notReady")}
      >
        <CircleX size={15} aria-hidden="true" />
        Stand Down
      </Button>
      {isHost && (
        <Button
          size="md"
          variant="primary"
          disabled={!canLaunchGame}
          title={launchTitle ?? "Start selected game"}
          onClick={lobby.launchSelectedGame}
        >
          <Play size={15} aria-hidden="true" />
          Launch
        </Button>
      )}
      <span role="status" className={textStyles.detail}>
        {policy.statusMessage}
      </span>
    </div>
  );
}
