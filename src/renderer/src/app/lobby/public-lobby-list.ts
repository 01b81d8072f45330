/*
 * Prepares public lobbies for display: it filters them by a search text, sorts them by a chosen
 * key and words their titles and ages. The functions work on their arguments alone and leave the
 * given list unchanged.
 */
import type { NetplayPublicLobbySummary } from "@retrovane/shared/netplay";

export const publicLobbyPageSize = 5;

type Lobby = NetplayPublicLobbySummary;
export type PublicLobbySortKey = "recent" | "oldest" | "host" | "game";
export const defaultPublicLobbySortKey: PublicLobbySortKey = "recent";

export const multiplayerPublicLobbySortOptions: readonly {
  label: string;
  value: PublicLobbySortKey;
}[] = [
  { label: "Newest", value: "recent" },
  { label: "Oldest", value: "oldest" },
  { label: "Host", value: "host" },
  { label: "Game", value: "game" },
];

/**
 * The compare getter returns a function bound to its collator, so it can be taken out. Base
 * sensitivity makes "a", "A" and "á" equal.
 */
const { compare } = new Intl.Collator(undefined, { sensitivity: "base" });

const comparePublicLobbies: Record<PublicLobbySortKey, (one: Lobby, other: Lobby) => number> = {
  game: (one, other) => compare(createPublicLobbyGameTitle(one), createPublicLobbyGameTitle(other)),
  host: (one, other) => compare(one.hostedBy, other.hostedBy),
  oldest: (one, other) => one.createdAtMs - other.createdAtMs,
  recent: (one, other) => other.createdAtMs - one.createdAtMs,
};

/** Full lobbies stay in the list, and so do those for games that one lacks. */
export function filterAndSortPublicLobbies(
  lobbies: readonly Lobby[],
  query: string,
  sortKey: PublicLobbySortKey,
): Lobby[] {
  // An empty query is contained in each text, so it keeps the whole list. Sorting works on the new
  // array that filter returns.
  const wanted = query.trim().toLocaleLowerCase();
  return lobbies
    .filter((lobby) => createPublicLobbySearchText(lobby).includes(wanted))
    .sort(comparePublicLobbies[sortKey]);
}

function createPublicLobbySearchText({ hostedBy, inviteCode, selectedGame }: Lobby): string {
  const { systemId = "", title = "" } = selectedGame ?? {};
  return [hostedBy, inviteCode, title, systemId].join(" ").toLocaleLowerCase();
}

export function createPublicLobbyGameTitle({ selectedGame }: Lobby): string {
  return selectedGame?.title ?? "Open lobby";
}

export function createPublicLobbyAgeLabel(createdAtMs: number, nowMs: number): string {
  // A creation time ahead of this clock counts as 0 seconds. Each step rounds down: 90,000 seconds
  // are 1,500 minutes, then 25 hours, and give "1d ago".
  const seconds = Math.max(0, Math.floor((nowMs - createdAtMs) / 1000));
  if (seconds < 60) return "just now";
  const minutes = Math.floor(seconds / 60);
  if (minutes < 60) return `${minutes}m ago`;
  const hours = Math.floor(minutes / 60);
  return hours < 24 ? `${hours}h ago` : `${Math.floor(hours / 24)}d ago`;
}
