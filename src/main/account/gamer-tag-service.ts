import {
  type DesktopGamerTagAvailabilitySnapshot,
  type DesktopGamerTagSnapshot,
  validateDesktopGamerTag,
} from "@retrovane/shared/netplay";
import * as v from "valibot";
import type { DesktopServiceConfigurationSnapshotService } from "../backend/service-configuration.ts";
import {
  describeRefusal,
  type ServiceRequest,
  sendServiceRequest,
} from "../backend/service-request.ts";
import type { DesktopRequestSigner } from "../security/request-signer.ts";

const ruleMessage = "Gamer tag can use 3-24 letters, numbers, periods, underscores, and hyphens.";

const messageByErrorCode: Record<string, string> = {
  DESKTOP_GAMER_TAG_INVALID: ruleMessage,
  DESKTOP_GAMER_TAG_RESERVED: ruleMessage,
  DESKTOP_GAMER_TAG_TAKEN: "That gamer tag is already taken.",
};

const gamerTagReply = v.looseObject({
  gamerTag: v.nullable(v.string()),
  normalizedGamerTag: v.nullable(v.string()),
  updatedAt: v.nullable(v.string()),
});
const availabilityReply = v.looseObject({
  available: v.boolean(),
  gamerTag: v.string(),
  normalizedGamerTag: v.string(),
});

/** The installation's public name, which the maker's service keeps. */
export class DesktopGamerTagService {
  constructor(
    private readonly configuration: DesktopServiceConfigurationSnapshotService,
    private readonly signer: DesktopRequestSigner,
  ) {}

  getGamerTag(): Promise<DesktopGamerTagSnapshot> {
    return this.request({ method: "GET" }, gamerTagReply);
  }

  async checkAvailability(request: {
    gamerTag: string;
  }): Promise<DesktopGamerTagAvailabilitySnapshot> {
    const gamerTag = requireValidTag(request.gamerTag);
    const path =
      process.env.RETROVANE_DESKTOP_GAMER_TAG_AVAILABILITY_PATH ??
      "/v1/desktop/gamer-tag/availability";
    return this.request({ method: "GET" }, availabilityReply, path, { gamerTag });
  }

  async saveGamerTag(request: { gamerTag: string }): Promise<DesktopGamerTagSnapshot> {
    const gamerTag = requireValidTag(request.gamerTag);
    return this.request({ body: { gamerTag }, method: "PUT" }, gamerTagReply);
  }

  clearGamerTag(): Promise<DesktopGamerTagSnapshot> {
    return this.request({ method: "DELETE" }, gamerTagReply);
  }

  private async request<Schema extends v.GenericSchema>(
    request: Pick<ServiceRequest, "body" | "method">,
    schema: Schema,
    path = process.env.RETROVANE_DESKTOP_GAMER_TAG_PATH ?? "/v1/desktop/gamer-tag",
    query: Record<string, string> = {},
  ): Promise<v.InferOutput<Schema>> {
    const { protectedClientBaseUrl } = await this.configuration.getSnapshot();
    if (!protectedClientBaseUrl) throw new Error("Gamer tag service is not configured.");
    const url = new URL(path, protectedClientBaseUrl);
    for (const [name, value] of Object.entries(query)) url.searchParams.set(name, value);
    // A 409 tells that the tag is taken.
    const answer = await sendServiceRequest(
      { ...request, resendAfter: [401, 403], url },
      this.signer,
    );
    if (!answer.isSuccess) throw new Error(explainRefusal(answer.body));
    if (!v.is(schema, answer.body)) {
      throw new Error("Gamer tag service returned an unexpected response.");
    }
    return answer.body;
  }
}

function requireValidTag(text: string): string {
  const validation = validateDesktopGamerTag(text);
  if (validation.ok) return validation.value.gamerTag;
  throw new Error(validation.error === "reserved" ? "That gamer tag is reserved." : ruleMessage);
}

function explainRefusal(body: unknown): string {
  const { code, errorCode } = Object(body);
  return (
    messageByErrorCode[String(code ?? errorCode)] ??
    describeRefusal(body, "Gamer tag request failed.", ["message", "error", "detail"])
  );
}
