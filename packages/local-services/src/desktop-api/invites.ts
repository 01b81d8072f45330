/*
 * Turns a request to invite somebody into a mail with the game's title and the code to enter. The
 * request is matched to an installation and read by the schema before the text is composed. The
 * mail is then kept twice: in memory for holders of this object, and in a record.
 */
import { randomUUID } from "node:crypto";
import { isValidDesktopNetplayInviteEmail } from "@retrovane/shared/netplay";
import * as v from "valibot";
import type { ServiceContext } from "../frame/context.ts";
import type { ReceivedRequest } from "../frame/received-request.ts";
import type { LocalService } from "../frame/service.ts";
import type { Installations } from "../installations/installations.ts";

const text = v.pipe(v.string(), v.nonEmpty());
/**
 * A code is four capitals or digits, a hyphen and two more, like ABCD-EF. Small letters are
 * refused, not raised.
 */
const invite = v.strictObject({
  appVersion: text,
  clientKind: v.literal("desktop"),
  gameTitle: text,
  inviteCode: v.pipe(v.string(), v.regex(/^[A-Z0-9]{4}-[A-Z0-9]{2}$/)),
  recipientEmail: v.pipe(v.string(), v.check(isValidDesktopNetplayInviteEmail)),
  systemName: text,
});

interface Mail {
  subject: string;
  text: string;
  to: string;
}

/** Writes each mail into the folder "mails" in place of sending it. */
export class Invites implements LocalService {
  /** Since the start. */
  readonly mails: Mail[] = [];

  readonly routes = {
    "POST /v1/desktop/netplay/invites/email": (request: ReceivedRequest) => {
      this.installations.identify(request);
      const { gameTitle, inviteCode, recipientEmail, systemName } = request.read(invite);
      const mail = {
        subject: `Play ${gameTitle} with me`,
        text: `You are invited to play ${gameTitle} (${systemName}). Open Retrovane, choose Multiplayer and enter the code ${inviteCode}.`,
        to: recipientEmail,
      };
      this.mails.push(mail);
      // A random name gives each mail its own record, so that none replaces another. The null
      // stands there just until the assignment.
      this.context.createRecord<Mail | null>(`mails/${randomUUID()}`, null).value = mail;
      return { acceptedAt: new Date(this.context.clock.now()).toISOString() };
    },
  };

  constructor(
    private readonly context: ServiceContext,
    private readonly installations: Installations,
  ) {}
}
