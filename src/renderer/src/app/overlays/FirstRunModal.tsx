/*
 * Draws the welcome dialog, which presents the application and offers three ways on: skip, choose
 * a folder to watch or import games. It holds no state of its own: the modals object says whether
 * it is open and carries out each choice. All three buttons and closing the dialog lead to the
 * same dismissal, which also records that the welcome was seen.
 */
import { Archive, FolderPlus, Gamepad2, LibraryBig, Sparkles } from "lucide-react";
import { useStore } from "zustand";
import { Badge, Button, Modal, SectionLabel, Surface } from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import styles from "./notices.module.css";

/**
 * The titles serve as React keys below, so they must differ from one another. Icon is capitalized
 * because JSX would take a lowercase name for an HTML element.
 */
const firstRunFeatures = [
  {
    description: "Keep games, saves, artwork, cheats, and settings organized in one desktop vault.",
    Icon: LibraryBig,
    title: "Managed Vault",
  },
  {
    description: "Drop supported games into the vault or add them from your filesystem.",
    Icon: Archive,
    title: "Fast Imports",
  },
  {
    description: "Keyboard and controller input are ready for local play and pause-menu control.",
    Icon: Gamepad2,
    title: "Built For Play",
  },
];

export function FirstRunModal() {
  // The methods are handed to the buttons without their object, which works because DesktopModals
  // defines them as arrow functions bound to the instance.
  const { modals } = useApplication();
  const isOpen = useStore(modals.store, ({ activeModalId }) => activeModalId === "firstRun");
  return (
    <Modal
      open={isOpen}
      title="Welcome to Retrovane"
      headerActions={<Badge variant="new">Desktop</Badge>}
      width="min(780px, calc(100vw - 32px))"
      onClose={modals.dismissFirstRunModal}
    >
      <div className={styles.hero}>
        <div className={styles.kicker}>
          <SectionLabel>First Run</SectionLabel>
          <Badge variant="pro">Local Library</Badge>
        </div>
        <h2>Your ROM vault is ready.</h2>
        <p>
          Import games directly or choose a folder Retrovane can watch for new ROMs and archives.
        </p>
      </div>
      <div className={styles.features}>
        {firstRunFeatures.map(({ description, Icon, title }) => (
          <Surface key={title}>
            <Icon size={20} aria-hidden="true" />
            <h3>{title}</h3>
            <p>{description}</p>
          </Surface>
        ))}
      </div>
      <div className={styles.actions}>
        <Button size="md" onClick={modals.dismissFirstRunModal}>
          Skip for Now
        </Button>
        <Button size="md" onClick={modals.chooseFirstRunWatchFolder}>
          <FolderPlus size={15} aria-hidden="true" /> Choose Watch Folder
        </Button>
        <Button size="md" variant="primary" autoFocus onClick={modals.firstRunAddGames}>
          <Sparkles size={15} aria-hidden="true" /> Import Games
        </Button>
      </div>
    </Modal>
  );
}
