/*
 * Shows the installed version, links to the official site and a short license summary. The version
 * and the service configuration come from the settings dialog's store, and this page starts no
 * request for them itself. Parts that need the site's address or the support address are left out
 * while those are unknown, so the page can be drawn before the configuration is there.
 */
import {
  BadgeCheck,
  FileText,
  Globe,
  Mail,
  ScrollText,
  ShieldCheck,
  SquareArrowOutUpRight,
} from "lucide-react";
import { useStore } from "zustand";
import { Badge, Button, SettingsSection } from "../../../ui-kit/index.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import { openExternalLink } from "../../services/open-external-link.ts";
import styles from "./AboutSettingsPage.module.css";
import { FactCells } from "./FactCells.tsx";

/**
 * Without a website and a support address the list of links is empty, and the whole Links section
 * disappears instead of showing an empty frame. The support address alone still gives the section,
 * with Contact as its one button. It also adds the sentence at the top and the Support cell in the
 * license section.
 */
export function AboutSettingsPage() {
  const { settingsDialog } = useApplication();
  // A missing appVersion is shown as "Checking".
  const { appVersion, serviceConfiguration } = useStore(settingsDialog.store);
  // The empty object stands in for a configuration that is null or undefined, so destructuring
  // can't throw. The defaults replace undefined only.
  const { supportEmail = null, websiteUrl = null } = serviceConfiguration ?? {};
  // The paths bring their own slash, so websiteUrl is expected without one at its end. The labels
  // serve as React keys below and have to stay unique.
  const aboutLinks = [
    ...(websiteUrl
      ? [
          { label: "Website", icon: Globe, target: websiteUrl },
          { label: "Changelog", icon: FileText, target: `${websiteUrl}/changelog` },
          { label: "Privacy Policy", icon: ShieldCheck, target: `${websiteUrl}/privacy` },
          { label: "Terms", icon: ScrollText, target: `${websiteUrl}/terms` },
        ]
      : []),
    ...(supportEmail ? [{ label: "Contact", icon: Mail, target: `mailto:${supportEmail}` }] : []),
  ];

  return (
    <>
      <section className={styles.hero}>
        <div>
          <Badge variant="pro" size="md">
            Retrovane Desktop
          </Badge>
          <h3>Retro emulator library and multiplayer shell.</h3>
          {supportEmail && (
            <p>Write to {supportEmail} with questions about your account, policies or a release.</p>
          )}
        </div>
        <dl className={styles.version}>
          <dt>Installed version</dt>
          <dd>{appVersion ?? "Checking"}</dd>
        </dl>
      </section>
      {aboutLinks.length > 0 && (
        <SettingsSection
          icon={<SquareArrowOutUpRight size={17} />}
          title="Links"
          description="Official site, release notes, contact, and legal documents."
        >
          <div className={styles.links}>
            {aboutLinks.map(({ label, icon: Icon, target }) => (
              <Button key={label} size="md" onClick={() => openExternalLink(target)}>
                <Icon size={15} aria-hidden="true" />
                {label}
              </Button>
            ))}
          </div>
        </SettingsSection>
      )}
      <SettingsSection
        icon={<BadgeCheck size={17} />}
        title="License Information"
        description="A short summary of the desktop license and support boundary."
      >
        <FactCells
          facts={[
            {
              caption: "Library content",
              value: "User supplied",
              text: "ROMs, BIOS files, saves, screenshots, and backups remain part of your local library.",
            },
            ...(supportEmail
              ? [
                  {
                    caption: "Support",
                    value: supportEmail,
                    text: "Include the app version and operating system when asking for help.",
                  },
                ]
              : []),
          ]}
        />
      </SettingsSection>
    </>
  );
}
