/*
 * Shows game cards, lists, save slots, settings rows and status parts in three gallery sections,
 * Games, Rows and Feedback. Most examples are fixed, and the position of an item in a mapped list
 * often decides which optional parts it gets, so one short loop covers several variants. A few
 * controls hold real state, so that they answer to input: a volume, a toggle, a page and a tab.
 * Handlers that need no effect share one empty function. The sections share no state with each
 * other.
 */
import { Folder, Headphones, Inbox, Mic, Plus, Save, Star, Volume2 } from "lucide-react";
import { useState } from "react";
import {
  Badge,
  Button,
  Card,
  Chip,
  DeviceRow,
  EmptyState,
  FilterBar,
  FormRow,
  IconButton,
  ListHead,
  ListHeadCell,
  ListRow,
  ListView,
  NavItem,
  Pagination,
  PanelHeader,
  ProgressBar,
  SaveSlot,
  SettingsSection,
  Surface,
  Tab,
  Tabs,
  Toast,
  Toggle,
  UserRow,
  VolumeRow,
} from "../../src/ui-kit/index.ts";
import { sampleGames } from "../samples/games.ts";
import { Section, Specimen } from "./Specimen.tsx";
import styles from "./sections.module.css";

/**
 * Sizes for the user rows, and a cycle for the progress bars. The bars index it with a remainder
 * of 3, so that number has to follow the length of this list.
 */
const sizes = ["sm", "md", "lg"] as const;
/**
 * Stands in where a component should receive a handler but the gallery has nothing to do. Passing
 * it differs from passing undefined, which is how the cards show the case without a handler.
 */
const noop = () => {};

/**
 * Lays out cards, a list and save slots from separate stretches of the sample games: indexes 4 to
 * 7 for the cards and 8 to 10 for the list rows. A shorter sample list gives fewer items rather
 * than an error, since slice stops at the end. The preview of the first save slot reads index 9
 * with optional chaining, so a missing game leaves it undefined.
 */
export function Games() {
  // The cards lose parts as the index grows. Index 0 has system, rating, badge and click; index 1
  // swaps the badge for a play handler; index 2 keeps only system and click; index 3 has just art
  // and title. A failed condition passes false, which React draws as nothing. The extra card after
  // the loop has no cover and a long title, to try overflow. In the list head the first cell is
  // flexible and the others have fixed widths. One save slot has the number 0 as its badge, to
  // show a value that is falsy but still given.
  return (
    <Section title="Games">
      <Specimen wide name="Card">
        <div className={styles.cards}>
          {sampleGames.slice(4, 8).map((game, index) => (
            <Card
              key={game.id}
              art={<img src={game.cover} alt="" />}
              title={game.title}
              console={index < 3 && game.system}
              rating={index < 2 && "4.8"}
              badge={index === 0 && <Badge variant="new">NEW</Badge>}
              onClick={index < 3 ? noop : undefined}
              onPlay={index === 1 ? noop : undefined}
            />
          ))}
          <Card
            artBackground="var(--color-surface-3)"
            art={<Star size={28} />}
            title="A title that is too long for its card"
            console="No artwork"
          />
        </div>
      </Specimen>
      <Specimen wide stacked name="ListView, ListHead and ListRow">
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
          {sampleGames.slice(8, 11).map((game) => (
            <ListRow
              key={game.id}
              thumb={<img src={game.cover} alt="" />}
              title={game.title}
              genre={game.genre}
              console={game.system}
              size={game.size}
              rating="4.2"
            />
          ))}
        </ListView>
      </Specimen>
      <Specimen wide stacked name="SaveSlot">
        <SaveSlot
          active
          slot="A"
          title="Autosave"
          meta="Today, 19:52"
          badge="Latest"
          previewImageSrc={sampleGames[9]?.cover}
        />
        <SaveSlot
          slot={1}
          title="Before the bridge"
          meta="Yesterday"
          badge={0}
          preview={<Save />}
          tone="cyan"
        />
        <SaveSlot slot="LIB" title="From the library" meta="3 May" preview={<Save />} />
        <SaveSlot empty slot={2} title="Empty slot" preview={<Plus />} tone="default" />
        <SaveSlot disabled slot={3} title="Disabled" meta="From another core" preview={<Save />} />
      </Specimen>
    </Section>
  );
}

/**
 * Shows the row components next to each other in their active, muted, disabled, dense and stacked
 * forms. Only the first volume row and the toggle are wired to state; the other rows have constant
 * values.
 */
export function Rows() {
  // Controls the "Games" volume row: the row reports a change through setVolume and gets the new
  // number back as its value. The other two volume rows stay at 34 and 0, as they have no change
  // handler.
  const [volume, setVolume] = useState(60);
  // State of the "Watch" toggle alone. Switching it watches no folder and leaves the texts around
  // it as they are.
  const [on, setOn] = useState(false);
  // The three sized user rows repeat one person, so that size is what differs, apart from "md",
  // which is also active. The rows below them vary avatar shape, tone and actions instead. The
  // second nav item has a count of 0, to show how a zero looks beside the 24 above it.
  return (
    <Section title="Rows">
      <Specimen stacked name="VolumeRow">
        <VolumeRow
          icon={<Volume2 size={15} />}
          label="Games"
          description="Music and effects"
          value={volume}
          onValueChange={setVolume}
        />
        <VolumeRow
          active
          icon={<Mic size={15} />}
          iconTone="green"
          tone="green"
          label="Microphone"
          value={34}
        />
        <VolumeRow muted icon={<Mic size={15} />} label="Muted" value={0} />
      </Specimen>
      <Specimen stacked name="DeviceRow">
        <DeviceRow
          icon={<Headphones size={15} />}
          label="Headset"
          description="Connected by cable"
          value="48 kHz"
        />
        <DeviceRow
          active
          iconTone="cyan"
          icon={<Headphones size={15} />}
          label="Active device"
          control={<Button>Test sound</Button>}
        />
      </Specimen>
      <Specimen stacked name="UserRow">
        {sizes.map((size) => (
          <UserRow
            key={size}
            size={size}
            name="marisol"
            tag="#2041"
            subtitle="In Night Ferry"
            meta="2 min"
            status="playing"
            avatar="MA"
            active={size === "md"}
            onClick={noop}
          />
        ))}
        <UserRow
          name="otto"
          status="offline"
          avatar="OT"
          avatarShape="soft"
          avatarTone="pink"
          actions={<Button>Invite</Button>}
        />
        <UserRow disabled onClick={noop} name="junebug" avatar="JB" avatarTone="blue" />
      </Specimen>
      <Specimen stacked name="SettingsSection, PanelHeader and FormRow">
        <SettingsSection
          icon={<Folder size={17} />}
          title="Folders"
          description="Where games are looked for."
          actions={<Button>Add</Button>}
        >
          <FormRow
            label="Watch for new games"
            hint="Looks every few seconds."
            control={<Toggle aria-label="Watch" on={on} onChange={setOn} />}
          />
          <FormRow stacked label="Stacked" control={<Button>Below its text</Button>} />
        </SettingsSection>
      </Specimen>
      <Specimen stacked name="PanelHeader">
        <PanelHeader
          icon={<Folder size={17} />}
          eyebrow="Library"
          meta="24 games"
          title="Watch folders"
          subtitle="Two folders are being watched."
          actions={<Button>Edit</Button>}
        />
        <PanelHeader dense icon={<Folder size={17} />} title="Dense" />
      </Specimen>
      <Specimen stacked name="NavItem">
        <NavItem active icon={<Inbox size={16} />} label="Active" count={24} />
        <NavItem icon={<Star size={16} />} label="Favourites" count={0} />
        <NavItem disabled icon={<Save size={16} />} label="Disabled" />
      </Specimen>
    </Section>
  );
}

/**
 * Shows messages, progress, navigation between tabs and pages, an empty state and a filter bar.
 * Tabs and pagination work independently: choosing a tab doesn't reset the page. The chips have a
 * fixed active one and no handlers.
 */
export function Feedback() {
  // Handed to Pagination as pageIndex and set by its onPageChange, with a page count of 7. The
  // start lies away from both ends of the range.
  const [page, setPage] = useState(2);
  // Holds the name of the active tab, compared as text with the names in the list below. The
  // initial value must match one of them exactly, or no tab starts out active.
  const [tab, setTab] = useState("Saves");
  // The progress bars derive everything from their index. The value is 30 + index * 9, so the
  // seven bars run from 30 to 84; the size cycles through sm, md and lg; and even indexes show the
  // value. The third bar, amber, has index 2 and so gets lg, 48 and a shown value. For the tabs,
  // "index || undefined" turns index 0 into no badge, which leaves Saves without one and gives
  // Clips 1 and Screenshots 2. Only the danger toast has an action.
  return (
    <Section title="Status and structure">
      <Specimen stacked name="Toast">
        {(["default", "success", "warning", "danger", "violet"] as const).map((tone) => (
          <Toast
            key={tone}
            tone={tone}
            icon={<Save size={15} />}
            title={`Tone ${tone}`}
            message="The state was saved in slot 2."
            action={tone === "danger" && <Button>Try again</Button>}
            onClose={noop}
          />
        ))}
      </Specimen>
      <Specimen stacked name="ProgressBar">
        {(["violet", "green", "amber", "red", "blue", "cyan", "pink"] as const).map(
          (tone, index) => (
            <ProgressBar
              key={tone}
              tone={tone}
              size={sizes[index % 3]}
              label={tone}
              meta="1.2 of 4 MB"
              showValue={index % 2 === 0}
              value={30 + index * 9}
            />
          ),
        )}
      </Specimen>
      <Specimen stacked name="Tabs and Pagination">
        <Tabs aria-label="Media">
          {["Saves", "Clips", "Screenshots"].map((name, index) => (
            <Tab
              key={name}
              active={name === tab}
              badge={index || undefined}
              onClick={() => setTab(name)}
            >
              {name}
            </Tab>
          ))}
          <Tab disabled>Disabled</Tab>
        </Tabs>
        <Pagination pageCount={7} pageIndex={page} onPageChange={setPage} />
      </Specimen>
      <Specimen stacked name="EmptyState">
        <Surface padding="none">
          <EmptyState
            icon={<Inbox />}
            message="No clips yet."
            hint="Press F10 in a game to keep its last 30 seconds."
          />
        </Surface>
      </Specimen>
      <Specimen wide stacked name="FilterBar">
        <FilterBar
          label="Genre"
          rightLabel="Sort"
          right={
            <IconButton aria-label="Sort">
              <Star size={15} />
            </IconButton>
          }
        >
          <Chip active>All</Chip>
          <Chip>Puzzle</Chip>
          <Chip>Racing</Chip>
        </FilterBar>
      </Specimen>
    </Section>
  );
}
