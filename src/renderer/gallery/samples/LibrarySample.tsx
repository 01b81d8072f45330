import {
  Clapperboard,
  Clock,
  Folder,
  Heart,
  Image,
  LayoutGrid,
  List,
  MoreVertical,
  Plus,
  Save,
  Settings,
  Star,
  Users,
} from "lucide-react";
import { useMemo, useState } from "react";
import { TextLogo } from "../../src/app/logo/TextLogo.tsx";
import {
  AppBody,
  AppShell,
  Badge,
  Button,
  Card,
  Chip,
  Content,
  EmptyState,
  FilterBar,
  Gallery,
  IconButton,
  ListHead,
  ListHeadCell,
  ListRow,
  ListView,
  MenuItem,
  NavItem,
  Popover,
  Search,
  Select,
  Sidebar,
  SidebarSection,
  SidebarSpacer,
  StatItem,
  Toast,
  Topbar,
  TopbarSpacer,
  ViewToggle,
} from "../../src/ui-kit/index.ts";
import { manyGames, sampleGames } from "./games.ts";
import styles from "./samples.module.css";
import { TitleBar } from "./TitleBar.tsx";

const systems = ["All", "GBA", "SNES", "GEN", "PS1", "N64"];

const sortings = [
  { value: "title", label: "Title" },
  { value: "recent", label: "Recently played" },
  { value: "added", label: "Date added" },
];

const views = [
  { value: "gallery", label: "Gallery view", icon: <LayoutGrid size={14} /> },
  { value: "list", label: "List view", icon: <List size={14} /> },
] as const;

function GameMenu({ title }: { title: string }) {
  return (
    <Popover
      className={styles.gameMenu}
      trigger={
        <IconButton
          size="sm"
          aria-label={`Actions for ${title}`}
          onClick={(event) => event.stopPropagation()}
        >
          <MoreVertical size={14} />
        </IconButton>
      }
    >
      <MenuItem size="sm" icon={<Settings size={15} />} label="Game settings" />
      <MenuItem size="sm" icon={<Folder size={15} />} label="Show file" />
    </Popover>
  );
}

export function LibrarySample({ gameCount = sampleGames.length }: { gameCount?: number }) {
  const [system, setSystem] = useState("All");
  const [view, setView] = useState<"gallery" | "list">("gallery");
  const [query, setQuery] = useState("");
  const [launched, setLaunched] = useState<string>();

  const games = useMemo(
    () => manyGames(gameCount).filter((game) => system === "All" || game.system === system),
    [gameCount, system],
  );
  const found = games
    .filter((game) => game.title.toLowerCase().includes(query.trim().toLowerCase()))
    .slice(0, 8)
    .map((game) => ({
      id: game.id,
      title: game.title,
      subtitle: game.genre,
      meta: game.system,
      imageSrc: game.cover,
    }));

  return (
    <AppShell titleBar={<TitleBar />}>
      <Topbar>
        <TextLogo />
        <Search
          aria-label="Search games"
          placeholder="Search games"
          results={found}
          resultsLabel="Games"
          emptyText="No game has this title."
          value={query}
          onChange={(event) => setQuery(event.target.value)}
          onResultSelect={(game) => setLaunched(String(game.title))}
        />
        <TopbarSpacer />
        <Button size="md">
          <Users size={15} /> Play together
        </Button>
        <Button size="md" variant="primary">
          <Plus size={15} /> Add games
        </Button>
        <IconButton size="lg" aria-label="Settings">
          <Settings size={17} />
        </IconButton>
      </Topbar>
      <AppBody>
        <Sidebar>
          <SidebarSection title="Library">
            <NavItem active icon={<LayoutGrid size={16} />} label="All games" count={gameCount} />
            <NavItem icon={<Clock size={16} />} label="Recent" count={12} />
            <NavItem icon={<Heart size={16} />} label="Favourites" count={7} />
          </SidebarSection>
          <SidebarSection title="Media">
            <NavItem icon={<Save size={16} />} label="Save states" count={31} />
            <NavItem icon={<Image size={16} />} label="Screenshots" count={84} />
            <NavItem icon={<Clapperboard size={16} />} label="Clips" count={5} />
          </SidebarSection>
          <SidebarSpacer />
          <StatItem value="ready" label="Runner" />
        </Sidebar>
        <Content className={styles.stack}>
          <FilterBar
            label="System"
            rightLabel="Sort"
            right={
              <>
                <Select aria-label="Sort games by" options={sortings} defaultValue="title" />
                <ViewToggle aria-label="View" options={views} value={view} onChange={setView} />
              </>
            }
          >
            {systems.map((name) => (
              <Chip key={name} active={name === system} onClick={() => setSystem(name)}>
                {name}
              </Chip>
            ))}
          </FilterBar>
          {games.length === 0 && (
            <EmptyState
              icon={<LayoutGrid />}
              message="No games in this view."
              hint="Drop games here or use Add games."
            />
          )}
          {view === "gallery" ? (
            <Gallery className={styles.covers}>
              {games.map((game, index) => (
                <Card
                  key={game.id}
                  className={styles.gameCard}
                  art={<img src={game.cover} alt="" loading="lazy" />}
                  title={game.title}
                  console={game.system}
                  rating={
                    <>
                      <Star size={10} fill="currentColor" /> {game.played ? "PLAYED" : "NEW"}
                    </>
                  }
                  badge={
                    <>
                      <GameMenu title={game.title} />
                      {index % 7 === 1 && (
                        <Badge iconOnly variant="new" size="md">
                          <Heart size={12} fill="currentColor" />
                        </Badge>
                      )}
                    </>
                  }
                  onClick={() => setLaunched(game.title)}
                  onPlay={() => setLaunched(game.title)}
                />
              ))}
            </Gallery>
          ) : (
            <div>
              <ListHead>
                <ListHeadCell flex style={{ paddingLeft: 48 }}>
                  GAME
                </ListHeadCell>
                <ListHeadCell width={72}>GENRE</ListHeadCell>
                <ListHeadCell width={40} align="right">
                  SYS
                </ListHeadCell>
                <ListHeadCell width={46} align="right">
                  SIZE
                </ListHeadCell>
                <ListHeadCell width={28} align="right">
                  <Star size={11} />
                </ListHeadCell>
              </ListHead>
              <ListView>
                {games.map((game, index) => (
                  <ListRow
                    key={game.id}
                    thumb={<img src={game.cover} alt="" loading="lazy" />}
                    title={game.title}
                    genre={game.genre}
                    console={game.system}
                    size={game.size}
                    rating={(3 + (index % 20) / 10).toFixed(1)}
                    onClick={() => setLaunched(game.title)}
                  />
                ))}
              </ListView>
            </div>
          )}
        </Content>
      </AppBody>
      {launched && (
        <div className={styles.toasts}>
          <Toast
            tone="violet"
            title="Starting game"
            message={launched}
            onClose={() => setLaunched(undefined)}
          />
        </div>
      )}
    </AppShell>
  );
}
