/*
 * Draws a lobby from fixed sample data, so that the kit's components can be seen together. The
 * chat has its own flow: the chat bar hands a text to send, which disables the bar, waits a moment
 * and then appends the message to the list. Messages find their sender's initials by the player's
 * name, while the host's badge and the avatar colours go by a player's position. Other figures are
 * written into the markup and have to agree with the data by hand.
 */
import { Copy, Crown, Link, Mic, MicOff, MoreHorizontal, UserPlus, Users } from "lucide-react";
import { useState } from "react";
import {
  AppBody,
  AppShell,
  Badge,
  Button,
  ChatBar,
  ChatMsg,
  FormRow,
  IconButton,
  MenuItem,
  PanelHeader,
  Pill,
  PlayerPip,
  Popover,
  ProgressBar,
  Select,
  SettingsSection,
  Surface,
  Topbar,
  TopbarSpacer,
  UserRow,
  useAutoScrollToBottom,
} from "../../src/ui-kit/index.ts";
import { sampleGames } from "./games.ts";
import styles from "./samples.module.css";
import { TitleBar } from "./TitleBar.tsx";

/**
 * The order matters: the first player gets the host's badge, and the tones violet, green and pink
 * go by position, so a fourth player would have none. Names must differ, since they serve as keys
 * and link messages to their sender. The const assertion keeps online and idle as exact types
 * instead of plain strings.
 */
const players = [
  { name: "marisol", initials: "MA", tag: "#2041", status: "online", note: "Host" },
  { name: "otto", initials: "OT", tag: "#7730", status: "online", note: "Ready" },
  { name: "junebug", initials: "JB", tag: "#0198", status: "idle", note: "Getting the game" },
] as const;

/**
 * The sender must be a player's name: otto finds the initials OT, an unknown name finds none.
 * Messages from marisol are drawn as the user's own. Time and text together form the key, so two
 * entries may share 20:14, but not the text as well.
 */
const firstMessages = [
  { from: "otto", time: "20:14", text: "Can everybody hear me?" },
  { from: "junebug", time: "20:14", text: "Yes! Two minutes, the game is still on its way over." },
  { from: "marisol", time: "20:15", text: "No hurry. Same teams as last week?" },
  { from: "otto", time: "20:15", text: "Only if I get the blue kart this time." },
];

/**
 * Turns 1 into "1 frame" and 3 into "3 frames". The select starts at 3, so that number has to stay
 * in the list.
 */
const delays = [1, 2, 3, 4, 5, 6].map((frames) => ({
  value: frames,
  label: frames === 1 ? "1 frame" : `${frames} frames`,
}));

export function LobbySample() {
  const [messages, setMessages] = useState(firstMessages);
  const [isSending, setSending] = useState(false);
  const send = (text: string) => {
    // Keeps the chat bar disabled until the message is added, because the list captured below
    // would lack a message sent in the meantime.
    setSending(true);
    setTimeout(() => {
      // Here messages is the list as it was when send was called: the first text sent makes five
      // out of four. React draws this change and the next one together.
      setMessages([...messages, { from: "marisol", time: "20:16", text }]);
      setSending(false);
    }, 200);
  };
  // Goes to the element that holds the messages, not to the panel around it, because that element
  // is the one that scrolls.
  const messagesRef = useAutoScrollToBottom();
  // Undefined if there are fewer than two games, hence the optional access below. The genre, the
  // number of players and the Genesis label are fixed texts, so another index needs them changed
  // too.
  const game = sampleGames[1];

  // Some numbers here belong together: "3 of 4 players" counts the entries of players, and 66 is
  // 1.4 of 2.1 MB, about 66.7 percent, without its fraction. The transfer to junebug goes with
  // that player's note, "Getting the game".
  return (
    <AppShell titleBar={<TitleBar />}>
      <Topbar>
        <PanelHeader
          dense
          icon={<Users size={18} />}
          title="Friday race night"
          subtitle="3 of 4 players"
        />
        <TopbarSpacer />
        <Pill variant="violet">
          <Link size={13} /> KITE-4471
        </Pill>
        <IconButton aria-label="Copy invite code">
          <Copy size={15} />
        </IconButton>
        <Button size="md">Leave</Button>
        <Button size="md" variant="primary" disabled>
          Start game
        </Button>
      </Topbar>
      <AppBody>
        <div className={styles.columns}>
          <div className={styles.column}>
            <Surface className={styles.game}>
              <img src={game?.cover} alt="" />
              <div className={styles.gameText}>
                <PanelHeader
                  eyebrow="Next up"
                  title={game?.title}
                  subtitle="Racing, up to 4 players"
                />
                <div className={styles.pills}>
                  <Pill>Genesis</Pill>
                  <Pill variant="green">Same version for all</Pill>
                </div>
                <ProgressBar label="Sending to junebug" meta="1.4 of 2.1 MB" value={66} size="sm" />
              </div>
            </Surface>
            <SettingsSection
              icon={<Users size={17} />}
              title="Players"
              actions={
                <Button>
                  <UserPlus size={14} /> Invite
                </Button>
              }
            >
              <div className={styles.people}>
                {players.map(({ name, initials, tag, status, note }, index) => (
                  <UserRow
                    key={name}
                    avatar={initials}
                    avatarTone={(["violet", "green", "pink"] as const)[index]}
                    name={name}
                    tag={tag}
                    subtitle={note}
                    status={status}
                    right={
                      index === 0 && (
                        <Badge variant="pro" size="md">
                          <Crown size={12} /> Host
                        </Badge>
                      )
                    }
                    actions={
                      <Popover
                        placement="bottom-end"
                        width={220}
                        trigger={
                          <IconButton aria-label={`Options for ${name}`}>
                            <MoreHorizontal size={16} />
                          </IconButton>
                        }
                      >
                        <MenuItem size="sm" icon={<MicOff size={15} />} label="Mute" />
                        <MenuItem
                          size="sm"
                          tone="danger"
                          icon={<Users size={15} />}
                          label="Remove from lobby"
                        />
                      </Popover>
                    }
                  />
                ))}
              </div>
            </SettingsSection>
            <SettingsSection title="Room">
              <FormRow
                label="Input delay"
                hint="More frames make a shaky connection smoother."
                control={
                  <Select aria-label="Input delay" size="md" options={delays} defaultValue={3} />
                }
              />
            </SettingsSection>
          </div>
          <Surface padding="none" className={styles.chat}>
            <PanelHeader
              dense
              className={styles.chatHeader}
              title="Chat"
              actions={
                <>
                  <PlayerPip size="sm" compact speaking avatar="OT" />
                  <IconButton active aria-label="Microphone">
                    <Mic size={15} />
                  </IconButton>
                </>
              }
            />
            <div
              ref={messagesRef}
              className={styles.messages}
              role="log"
              aria-label="Chat"
              // biome-ignore lint/a11y/noNoninteractiveTabindex: so that the keyboard can scroll it
              tabIndex={0}
            >
              {messages.map(({ from, time, text }) => (
                <ChatMsg
                  key={time + text}
                  avatar={players.find(({ name }) => name === from)?.initials}
                  name={from}
                  time={time}
                  self={from === "marisol"}
                >
                  {text}
                </ChatMsg>
              ))}
            </div>
            <ChatBar className={styles.chatBar} disabled={isSending} onSend={send} />
          </Surface>
        </div>
      </AppBody>
    </AppShell>
  );
}
