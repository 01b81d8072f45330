/*
 * Draws the settings dialog: a sidebar with the pages, the chosen page beside it, and a notice
 * above the page when there is an error. The settingsDialog store holds whether it is open, the
 * page id, the error and the app version. A click in the sidebar only hands over the new page id;
 * the sidebar and the page then both follow from the store.
 */
import { TriangleAlert } from "lucide-react";
import { useStore } from "zustand";
import {
  Button,
  Divider,
  Modal,
  NavItem,
  PanelHeader,
  SettingsLayout,
  SidebarSection,
  SidebarSpacer,
} from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import styles from "./AppSettingsModal.module.css";
import { scrollToNotice } from "./scroll-to-notice.ts";
import { appSettingsNavigationSections, findAppSettingsPage } from "./settings-pages.ts";

export function AppSettingsModal() {
  const { settingsDialog } = useApplication();
  const isOpen = useStore(settingsDialog.store, (state) => state.isOpen);
  const errorMessage = useStore(settingsDialog.store, (state) => state.errorMessage);
  const page = findAppSettingsPage(useStore(settingsDialog.store, (state) => state.pageId));
  // Must stay below the useStore calls, since React needs the same hooks in the same order on each
  // render.
  if (!page) return null;
  // A page without a header icon of its own shows its sidebar icon. The capital names matter: JSX
  // takes a lower-case tag for an HTML element.
  const { headerIcon: Icon = page.icon, Page } = page;
  return (
    <Modal
      open={isOpen}
      onClose={settingsDialog.close}
      title="App Settings"
      width="min(1040px, calc(100vw - 48px))"
      className={styles.dialog}
      bodyClassName={styles.body}
    >
      <SettingsLayout
        contentKey={page.id}
        sidebar={<AppSettingsSidebar />}
        header={
          <PanelHeader
            dense
            icon={<Icon size={18} />}
            title={page.title}
            subtitle={page.subtitle}
          />
        }
        footer={
          <Button size="md" variant="primary" onClick={settingsDialog.close}>
            Done
          </Button>
        }
      >
        {errorMessage && <SettingsErrorNotice message={errorMessage} />}
        <Page />
      </SettingsLayout>
    </Modal>
  );
}

function AppSettingsSidebar() {
  const { appSettings, settingsDialog } = useApplication();
  // The selector boils the services down to one boolean, so other settings changes don't draw the
  // sidebar again. One service set to true is enough for the "On" mark.
  const hasServices = useStore(appSettings.store, ({ settings }) =>
    Object.values(settings.services).includes(true),
  );
  const pageId = useStore(settingsDialog.store, (state) => state.pageId);
  const appVersion = useStore(settingsDialog.store, (state) => state.appVersion);
  return (
    <nav aria-label="Settings" className={styles.sidebar}>
      {appSettingsNavigationSections.map(({ title, pages }, index) => (
        <SidebarSection key={title} title={title}>
          {pages.map(({ id, title: label, icon: Icon }) => (
            <NavItem
              key={id}
              active={id === pageId}
              count={id === "services" && hasServices ? "On" : undefined}
              icon={<Icon size={14} />}
              label={label}
              onClick={() => settingsDialog.selectPage(id)}
            />
          ))}
          {index < appSettingsNavigationSections.length - 1 && <Divider />}
        </SidebarSection>
      ))}
      <SidebarSpacer className={styles.spacer} />
      <dl className={styles.version}>
        <dt>Version</dt>
        <dd>{appVersion ?? "Checking"}</dd>
      </dl>
    </nav>
  );
}

/**
 * The ref is an imported function that stays the same between renders, so React calls it when the
 * notice appears, not when only its message changes. The alert role lets screen readers announce
 * the text.
 */
function SettingsErrorNotice({ message }: { message: string }) {
  return (
    <p ref={scrollToNotice} role="alert" className={styles.error}>
      <TriangleAlert size={16} aria-hidden="true" />
      {message}
    </p>
  );
}
