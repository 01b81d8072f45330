/*
 * Answers update checks from one stored record, which the `answer` setter replaces. A status other
 * than "current" builds an announcement that echoes the platform and architecture of the request,
 * and the stored members are then laid over it. With nothing stored, the answer is that the
 * program is up to date.
 */
import * as v from "valibot";
import type { ServiceContext } from "../frame/context.ts";
import { type ReceivedRequest, Refusal } from "../frame/received-request.ts";
import type { LocalService } from "../frame/service.ts";
import type { Installations } from "../installations/installations.ts";

/**
 * Strict, so a member that isn't named here refuses the request.
 */
const check = v.strictObject({
  appVersion: v.string(),
  arch: v.picklist(["x64", "arm64"]),
  artifactPreference: v.picklist(["installer", "dmg", "deb"]),
  dismissedUpdateIds: v.pipe(v.array(v.string()), v.maxLength(20)),
  installationId: v.string(),
  lastSeenUpdateId: v.nullable(v.string()),
  osVersion: v.pipe(v.string(), v.maxLength(128)),
  platform: v.picklist(["linux", "macos", "windows"]),
  releaseChannel: v.picklist(["dev", "beta", "stable"]),
  shellVersion: v.string(),
});

type Check = v.InferOutput<typeof check>;

/** A status alone announces a made-up version; every other member takes the place of its own. */
export interface UpdateAnswer {
  alert?: object | null;
  policy?: object;
  release?: object | null;
  status?: "current" | "optional" | "recommended" | "required" | "blocked";
}

export class Updates implements LocalService {
  readonly #record;

  readonly routes = {
    "POST /v1/desktop/updates/check": (request: ReceivedRequest) => {
      const installationId = this.installations.identify(request);
      const sent = request.read(check);
      // The installation that the request was identified as must be the one its body speaks of.
      if (sent.installationId !== installationId) {
        throw new Refusal(400, "Header and body name different installations.");
      }
      // An empty record gives "current" and an empty `answer`.
      const { status = "current", ...answer } = this.#record.value;
      // The policy is split off here because it is merged member by member below, while alert and
      // release are replaced whole.
      const { policy, ...announcement } = status === "current" ? noUpdate : announce(sent, status);
      // Later spreads win. A stored `{ status: "optional", release: null }` keeps the made-up
      // alert but sends no release. In the policy, a stored `{ nextCheckAfterSeconds: 60 }`
      // changes only that member, and `latestVersion` stays 99.0.0 from the announcement.
      // `updateAvailable` follows the status alone.
      return {
        ...announcement,
        ...answer,
        checkedAt: new Date(this.context.clock.now()).toISOString(),
        policy: {
          latestVersion: sent.appVersion,
          minimumSupportedVersion: null,
          nextCheckAfterSeconds: 21_600,
          releaseChannel: sent.releaseChannel,
          ...policy,
          ...answer.policy,
        },
        status,
        updateAvailable: status !== "current",
      };
    },
  };

  constructor(
    private readonly context: ServiceContext,
    private readonly installations: Installations,
  ) {
    this.#record = context.createRecord<UpdateAnswer>("update-check", {});
  }

  /**
   * Replaces the whole stored answer, without merging it into the one before; `{}` goes back to
   * "current".
   */
  set answer(answer: UpdateAnswer) {
    this.#record.value = answer;
  }
}

const noUpdate = { alert: null, policy: {}, release: null };

/**
 * "required" and "blocked" share one alert: it can't be dismissed, has no second button and has
 * the severity "required". The other statuses are their own severity. The status is part of
 * `updateId`, so 99.0.0-optional and 99.0.0-required are two different updates to whoever
 * remembers ids.
 */
function announce({ arch, artifactPreference, platform, releaseChannel }: Check, status: string) {
  const version = "99.0.0";
  const isRequired = status === "required" || status === "blocked";
  return {
    alert: {
      dismissible: !isRequired,
      message: "It plays more games, and starts faster.",
      primaryActionLabel: "Download",
      remindAfterSeconds: null,
      secondaryActionLabel: isRequired ? null : "Later",
      severity: isRequired ? "required" : status,
      title: `Retrovane Desktop ${version} is here`,
      updateId: `${version}-${status}`,
    },
    policy: { latestVersion: version },
    release: {
      artifacts: [
        {
          arch,
          downloadUrl: `https://retrovane.example/${version}`,
          fileName: `retrovane-desktop-${version}.${artifactPreference}`,
          kind: artifactPreference,
          platform,
          sha256: "0".repeat(64),
          sizeBytes: 120_000_000,
        },
      ],
      notesMarkdown: null,
      releaseChannel,
      releaseNotesUrl: null,
      releasedAt: "2026-01-01T00:00:00.000Z",
      summary: "More games, faster.",
      version,
    },
  };
}
