/*
 * Shows the public lobbies as a table that can be filtered, sorted, paged and joined from. The
 * directory store owns the list and its loading state, while filter text, sort key and page are
 * local to this component. Each render derives the visible page from these, so a refreshed list
 * passes through the current filter without further steps. A row joins by handing its invite code
 * to the lobby store.
 */
import type { NetplayPublicLobbySummary } from "@retrovane/shared/netplay";
import { Clock, Gamepad2, LogIn, RefreshCw, Search, Users } from "lucide-react";
import { useEffect, useState } from "react";
import { useStore } from "zustand";
import {
  Button,
  EmptyState,
  Input,
  Pagination,
  PanelHeader,
  Select,
  Surface,
  Tooltip,
} from "../../ui-kit/index.ts";
import { usePlatformLabels } from "../library/useDesktopHomeModel.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import styles from "./public-lobbies.module.css";
import {
  createPublicLobbyAgeLabel,
  createPublicLobbyGameTitle,
  defaultPublicLobbySortKey,
  filterAndSortPublicLobbies,
  multiplayerPublicLobbySortOptions,
  publicLobbyPageSize,
} from "./public-lobby-list.ts";

/**
 * How often the ages in the table are brought up to date, in milliseconds: twice a minute.
 */
const ageRefreshMs = 30_000;

export function MultiplayerPublicLobbyBrowser() {
  const { lobby, publicLobbies: directory } = useApplication();
  const busy = useStore(lobby.store, (state) => state.busy);
  const { publicLobbies, publicLobbyErrorMessage, publicLobbyListStatus } = useStore(
    directory.store,
  );
  const [query, setQuery] = useState("");
  const [sortKey, setSortKey] = useState(defaultPublicLobbySortKey);
  const [pageIndex, setPageIndex] = useState(0);

  // Loading and failure don't hide lobbies that are already known. The loading notice needs an
  // empty list, and the empty notice needs a load that has neither failed nor is still running.
  const isLoading = publicLobbyListStatus === "loading";
  const hasFailed = publicLobbyListStatus === "error";
  const found = filterAndSortPublicLobbies(publicLobbies, query, sortKey);
  // At least one page, even with nothing found; otherwise the last index would be -1. If a page
  // held 10 lobbies, 21 of them would make 3 pages.
  const pageCount = Math.max(1, Math.ceil(found.length / publicLobbyPageSize));
  // The list can shrink under the reader: with page index 2 and only two pages left, index 1 is
  // shown. The stored index isn't changed, so that page returns if the list grows again.
  const shownPage = Math.min(pageIndex, pageCount - 1);
  const firstIndex = shownPage * publicLobbyPageSize;
  return (
    <Surface className={styles.browser}>
      <PanelHeader
        title="Public Lobbies"
        subtitle="Browse open rooms or join by invite code."
        actions={
          <Tooltip content="Refresh public lobbies">
            <Button disabled={isLoading || busy} onClick={directory.refreshPublicLobbies}>
              <RefreshCw size={14} aria-hidden="true" />
              {isLoading ? "Refreshing" : "Refresh"}
            </Button>
          </Tooltip>
        }
      />
      <div className={styles.controls}>
        <div className={styles.filter}>
          <Search size={15} aria-hidden="true" />
          <Input
            type="search"
            aria-label="Filter public lobbies"
            placeholder="filter by game, host, system, or code"
            disabled={busy}
            value={query}
            onChange={(event) => {
              setQuery(event.target.value);
              // A new filter gives a different list, so reading starts at its first page again.
              setPageIndex(0);
            }}
          />
        </div>
        <span aria-hidden="true">Sort</span>
        <Select
          aria-label="Sort public lobbies"
          disabled={busy}
          options={multiplayerPublicLobbySortOptions}
          value={sortKey}
          width={130}
          onChange={(next) => {
            setSortKey(next);
            // The old page would hold other lobbies under the new order, so this too goes back to
            // the start.
            setPageIndex(0);
          }}
        />
      </div>
      {hasFailed && (
        <p role="alert" className={styles.failure}>
          {publicLobbyErrorMessage || "Public lobbies could not be loaded."}
        </p>
      )}
      {isLoading && publicLobbies.length === 0 && (
        <EmptyState
          icon={<RefreshCw size={22} />}
          message="Loading public lobbies."
          hint="Open rooms will appear here automatically."
        />
      )}
      {!isLoading && !hasFailed && found.length === 0 && (
        <EmptyState
          icon={publicLobbies.length === 0 ? <Users size={22} /> : <Search size={22} />}
          message={
            publicLobbies.length === 0
              ? "No public lobbies are open."
              : "No lobbies match that filter."
          }
          hint="Create a public lobby or wait for one to open."
        />
      )}
      {found.length > 0 && (
        <PublicLobbyTable
          isLoading={isLoading}
          lobbies={found.slice(firstIndex, firstIndex + publicLobbyPageSize)}
        />
      )}
      <div className={styles.footer}>
        <span>{found.length === 1 ? "1 open lobby" : `${found.length} open lobbies`}</span>
        <Pagination
          disabled={busy}
          pageCount={pageCount}
          pageIndex={shownPage}
          onPageChange={setPageIndex}
        />
      </div>
    </Surface>
  );
}

interface PublicLobbyTableProps {
  isLoading: boolean;
  lobbies: readonly NetplayPublicLobbySummary[];
}

/**
 * Keeps the clock here and not in the browser above, so a tick redraws the table without filtering
 * and sorting again.
 */
function PublicLobbyTable({ isLoading, lobbies }: PublicLobbyTableProps) {
  // Passes the function itself, which React calls for the first render only. The rows share this
  // one time, so their ages are measured from the same moment.
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), ageRefreshMs);
    // Without this the timer would go on after the table is gone, which happens whenever a filter
    // leaves no lobby.
    return () => clearInterval(timer);
  }, []);
  return (
    <table className={styles.table} aria-busy={isLoading}>
      <thead>
        <tr>
          <th>Lobby</th>
          <th>Host</th>
          <th>Players</th>
          <th>Opened</th>
          <th aria-label="Join lobby" />
        </tr>
      </thead>
      <tbody>
        {lobbies.map((summary) => (
          <PublicLobbyRow key={summary.lobbyId} now={now} summary={summary} />
        ))}
      </tbody>
    </table>
  );
}

/**
 * The time comes from the table's last tick, not from the render, so a lobby that arrived since
 * then can have a createdAtMs later than now.
 */
function PublicLobbyRow({ now, summary }: { now: number; summary: NetplayPublicLobbySummary }) {
  const { lobby } = useApplication();
  const busy = useStore(lobby.store, (state) => state.busy);
  const platformLabels = usePlatformLabels();
  const { createdAtMs, hostedBy, inviteCode, maxPlayers, openSlots, playerCount } = summary;
  // Undefined without a game and "" for a blank id; both read "Game not selected". An id without a
  // platform label is shown in capitals, so "abc" becomes "ABC".
  const systemId = summary.selectedGame?.systemId.trim();
  // A full lobby stays in the table with its button disabled, and the tooltip gives the reason. A
  // count below zero is treated as full too.
  const isFull = openSlots <= 0;
  return (
    <tr>
      <td>
        <Gamepad2 size={16} aria-hidden="true" />
        <span className={styles.game}>
          <strong>{createPublicLobbyGameTitle(summary)}</strong>
          <span>
            {systemId
              ? (platformLabels.get(systemId) ?? systemId.toUpperCase())
              : "Game not selected"}
            {summary.status === "gameSelected" ? " / Game selected" : " / Waiting for game"}
          </span>
        </span>
      </td>
      <td>{hostedBy}</td>
      <td>
        <Users size={13} aria-hidden="true" /> {playerCount}/{maxPlayers}
      </td>
      <td>
        <Clock size={13} aria-hidden="true" /> {createPublicLobbyAgeLabel(createdAtMs, now)}
      </td>
      <td>
        <Tooltip content={isFull ? "Lobby is full." : `Join ${inviteCode}`}>
          <Button
            variant={isFull ? "default" : "primary"}
            disabled={busy || isFull}
            onClick={() => lobby.joinPublicLobby(inviteCode)}
          >
            <LogIn size={14} aria-hidden="true" />
            Join
          </Button>
        </Tooltip>
      </td>
    </tr>
  );
}
