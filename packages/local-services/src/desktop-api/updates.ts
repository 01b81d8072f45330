import * as v from "valibot";
import type { ServiceContext } from "../frame/context.ts";
import { type ReceivedRequest, Refusal } from "../frame/received-request.ts";
import type { LocalService } from "../frame/service.ts";
import type { Installations } from "../installations/installations.ts";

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

/** Any of them takes the place of what "no update" says. */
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
      if (sent.installationId !== installationId) {
        throw new Refusal(400, "Header and body name different installations.");
      }
      const { alert = null, policy, release = null, status = "current" } = this.#record.value;
      return {
        alert,
        checkedAt: new Date(this.context.clock.now()).toISOString(),
        policy: {
          latestVersion: sent.appVersion,
          minimumSupportedVersion: null,
          nextCheckAfterSeconds: 21_600,
          releaseChannel: sent.releaseChannel,
          ...policy,
        },
        release,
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

  set answer(answer: UpdateAnswer) {
    this.#record.value = answer;
  }
}
