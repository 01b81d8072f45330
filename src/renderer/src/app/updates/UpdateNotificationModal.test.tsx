/*
 * Checks which buttons the update notice offers, and where they lead, when the alert can't be
 * dismissed. The computer is always Linux on x64, while the platform of the single artifact and
 * the website address vary. That covers a notice that can't be closed, one that can because no
 * download fits, and the website standing in for the missing download.
 */
import type { UpdateArtifact } from "@retrovane/shared/account";
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { createStore } from "zustand/vanilla";
import { ApplicationContext } from "../root/ApplicationContext.ts";
import type { Application } from "../root/create-application.ts";
import { UpdateNotificationModal } from "./UpdateNotificationModal.tsx";

afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

const site = "https://retrovane.test";

// The record maps each expected button to the address it opens; an empty one means the button is
// only clicked.
test.each<[UpdateArtifact["platform"], string | null, Record<string, string>]>([
  ["linux", null, { Download: "https://files.test/new.zip" }],
  ["macos", null, { "Remind Me Later": "", Close: "" }],
  [
    "macos",
    site,
    {
      "Remind Me Later": "",
      Close: "",
      Changelog: `${site}/changelog`,
      "All Downloads": site,
      Download: site,
    },
  ],
])(
  "on Linux, an update that must be installed, but is made for %s, offers with the site %s: %j",
  (platform, websiteUrl, addressByButton) => {
    const artifact = {
      arch: "x64",
      downloadUrl: "https://files.test/new.zip",
      fileName: "new.zip",
      kind: "zip",
      platform,
      sizeBytes: 1,
    };
    const updateCheck = {
      alert: { dismissible: false, primaryActionLabel: "Download", title: "New" },
      release: { artifacts: [artifact], releaseNotesUrl: null, version: "2.0" },
    };
    // Only the parts the modal reads are made, hence the cast below.
    const application = {
      home: { store: createStore(() => ({ desktopHomeModel: { websiteUrl } })) },
      services: { architecture: "x64", platform: "linux" },
      updates: {
        dismissUpdateNotice: vi.fn(),
        store: createStore(() => ({ open: true, updateCheck })),
      },
    };
    const open = vi.spyOn(window, "open").mockReturnValue(null);
    render(
      <ApplicationContext value={application as unknown as Application}>
        <UpdateNotificationModal />
      </ApplicationContext>,
    );
    // The count proves that no other button is there, such as Close beside a download that fits.
    expect(screen.getAllByRole("button")).toHaveLength(Object.keys(addressByButton).length);
    for (const [name, address] of Object.entries(addressByButton)) {
      // dismissUpdateNotice is a mock here, so the modal stays open after "Remind Me Later" and
      // the loop can go on.
      fireEvent.click(screen.getByRole("button", { name }));
      if (address) expect(open).toHaveBeenLastCalledWith(address, "_blank", "noopener");
    }
  },
);
