import type { UpdateArtifact } from "@retrovane/shared/account";
import { cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { createStore } from "zustand/vanilla";
import { ApplicationContext } from "../root/ApplicationContext.ts";
import type { Application } from "../root/create-application.ts";
import { UpdateNotificationModal } from "./UpdateNotificationModal.tsx";

afterEach(cleanup);

test.each<[UpdateArtifact["platform"], string[]]>([
  ["linux", ["Download"]],
  ["macos", ["Remind Me Later", "Close"]],
])(
  "on Linux, an update that must be installed, but is made for %s, offers %j",
  (platform, buttons) => {
    const artifact = { arch: "x64", fileName: "new.zip", kind: "zip", platform, sizeBytes: 1 };
    const updateCheck = {
      alert: { dismissible: false, primaryActionLabel: "Download", title: "New" },
      release: { artifacts: [artifact], version: "2.0" },
    };
    const application = {
      services: { architecture: "x64", platform: "linux" },
      updates: {
        dismissUpdateNotice: vi.fn(),
        store: createStore(() => ({ open: true, updateCheck })),
      },
    };
    render(
      <ApplicationContext value={application as unknown as Application}>
        <UpdateNotificationModal />
      </ApplicationContext>,
    );
    expect(screen.getAllByRole("button")).toHaveLength(buttons.length);
    for (const name of buttons) screen.getByRole("button", { name });
  },
);
