/*
 * Lists the systems that need firmware, with the files imported for each and the actions on them.
 * The page loads the snapshot when it opens, and the rows below it call the BiosFiles object from
 * the application context. There is no local state: an action stores a new snapshot or busy id,
 * and the parts that read it draw themselves again. One busy id covers the whole page, so a
 * running request disables the actions in every row.
 */
import type { BiosRequirementSnapshot, ManagedBiosFileRecord } from "@retrovane/shared/bios";
import { CircleCheck, FolderOpen, HardDrive, KeyRound, Trash2 } from "lucide-react";
import { useEffect } from "react";
import { useStore } from "zustand";
import { Button, classNames, Pill, SettingsSection } from "../../../ui-kit/index.ts";
import { formatByteCount } from "../../format-byte-count.ts";
import { PlatformIcon } from "../../platform-icons/PlatformIcon.tsx";
import { useApplication } from "../../root/ApplicationContext.ts";
import styles from "./BiosSettingsPage.module.css";

/**
 * Looked up by a record's validationStatus. The constant types keep each variant a literal such as
 * "red", which the Pill can check, and the lookup fails the type check if a status has no entry
 * here.
 */
const statusPills = {
  invalid: { label: "Invalid", variant: "red" },
  known: { label: "Known", variant: "green" },
  plausible: { label: "Usable", variant: "violet" },
  warning: { label: "Review", variant: "amber" },
} as const;

export function BiosSettingsPage() {
  const { biosFiles } = useApplication();
  // Undefined until there is a snapshot, which gives the loading text; an empty array means that
  // no system is configured. Selecting just the systems also spares this component a new render
  // when only the busy id changes.
  const systems = useStore(biosFiles.store, ({ snapshot }) => snapshot?.systems);
  // Runs on opening the page. A snapshot from an earlier visit stays visible while the new one is
  // fetched.
  useEffect(() => {
    biosFiles.load();
  }, [biosFiles]);
  return (
    <SettingsSection
      icon={<HardDrive size={17} />}
      title="Managed BIOS Files"
      description="Import firmware files you provide for cores that require them."
    >
      <p className={styles.text}>
        Retrovane stores BIOS files inside the managed library. Firmware is never bundled or
        downloaded by the app.
      </p>
      {!systems && <p className={styles.text}>Loading BIOS requirements...</p>}
      {systems?.length === 0 && (
        <p className={styles.text}>No BIOS-managed systems are configured yet.</p>
      )}
      {systems?.map((system) => (
        <Requirement key={system.requirement.id} system={system} />
      ))}
    </SettingsSection>
  );
}

/**
 * One system with its import button and its files. The button stands out as primary while there is
 * no file yet.
 */
function Requirement({ system }: { system: BiosRequirementSnapshot }) {
  const { biosFiles } = useApplication();
  // Any id disables the button, also "load" or an action on another system, but "Importing..."
  // needs an exact match. With "import:a" running, system a shows that text and system b is merely
  // disabled. The prefix has to stay the same as in BiosFiles.
  const busyActionId = useStore(biosFiles.store, (state) => state.busyActionId);
  // activeRecord may be missing. Its id is then undefined and equals no record's id, so no file is
  // marked as active.
  const { activeRecord, records, requirement, statusMessage } = system;
  const { id, label, platformId, platformName } = requirement;
  return (
    <section aria-label={platformName} className={styles.system}>
      <header className={styles.header}>
        <PlatformIcon platformId={platformId} size="detail" />
        <div className={styles.lines}>
          <h4>
            {platformName} <span className={styles.aside}>{label}</span>
          </h4>
          <p>{statusMessage}</p>
        </div>
        <Button
          disabled={busyActionId !== null}
          size="md"
          variant={records.length === 0 ? "primary" : "default"}
          onClick={() => biosFiles.importFile(id)}
        >
          <KeyRound size={15} aria-hidden="true" />
          {busyActionId === `import:${id}` ? "Importing..." : "Import BIOS"}
        </Button>
      </header>
      {records.length === 0 ? (
        <p className={styles.none}>No BIOS file imported.</p>
      ) : (
        <>
          <h5 className={styles.listTitle}>
            Installed BIOS files{" "}
            <span className={styles.aside}>
              Active selection is used when launching this system.
            </span>
          </h5>
          <ul>
            {records.map((record) => (
              <BiosFile key={record.id} isActive={record.id === activeRecord?.id} record={record} />
            ))}
          </ul>
        </>
      )}
    </section>
  );
}

/**
 * One imported file. "Use" is offered only if the file isn't active already and isn't invalid,
 * whereas Reveal and Remove are there for any file, so an invalid one can still be found and
 * deleted.
 */
function BiosFile({ isActive, record }: { isActive: boolean; record: ManagedBiosFileRecord }) {
  const { biosFiles } = useApplication();
  const busyActionId = useStore(biosFiles.store, (state) => state.busyActionId);
  // The row shows the first 12 characters of the checksum, enough to compare by eye but not the
  // full value. A missing region reads "Unknown", and a missing knownLabel is left out together
  // with its slash.
  const { fileName, id, knownLabel, region, sha256, sizeBytes, validationStatus } = record;
  // Compared with null so that the buttons are blocked during any request, not just one on this
  // file.
  const isBusy = busyActionId !== null;
  const status = statusPills[validationStatus];
  return (
    <li className={classNames(styles.file, isActive && styles.active)}>
      <dl className={styles.region}>
        <dt>Region</dt>
        <dd>{region ?? "Unknown"}</dd>
      </dl>
      <div className={styles.lines}>
        <strong>{fileName}</strong>
        <p>
          {formatByteCount(sizeBytes)} / sha256 {sha256.slice(0, 12)}
          {knownLabel && ` / ${knownLabel}`}
        </p>
      </div>
      {isActive && <Pill variant="green">Active</Pill>}
      <Pill variant={status.variant}>{status.label}</Pill>
      {!isActive && validationStatus !== "invalid" && (
        <Button disabled={isBusy} onClick={() => biosFiles.activate(id)}>
          <CircleCheck size={14} aria-hidden="true" />
          {busyActionId === `active:${id}` ? "Setting..." : "Use"}
        </Button>
      )}
      <Button disabled={isBusy} onClick={() => biosFiles.reveal(id)}>
        <FolderOpen size={14} aria-hidden="true" />
        Reveal
      </Button>
      <Button className={styles.danger} disabled={isBusy} onClick={() => biosFiles.remove(id)}>
        <Trash2 size={14} aria-hidden="true" />
        Remove
      </Button>
    </li>
  );
}
