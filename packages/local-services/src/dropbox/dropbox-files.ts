/*
 * Stores files as Dropbox would, for callers with a valid access token. A record lists the files,
 * while their bytes lie apart under random names. An upload comes in one request or as a session
 * of pieces that are joined at the finish, and both end in `#store`, which settles the name.
 * Listing, downloading and deleting start from the same record.
 */
import { randomUUID } from "node:crypto";
import path from "node:path";
import * as v from "valibot";
import type { ServiceContext } from "../frame/context.ts";
import type { ReceivedRequest } from "../frame/received-request.ts";
import { type LocalService, Reply } from "../frame/service.ts";
import { createDropboxRefusal, type DropboxAccounts } from "./dropbox-accounts.ts";

/** Small, so that lists have several. */
const pageLength = 3;

const onePath = v.object({ path: v.pipe(v.string(), v.startsWith("/")) });
/**
 * Only adding with automatic renaming is accepted, since that is the one thing `#store` does.
 */
const commit = v.object({
  autorename: v.literal(true),
  mode: v.literal("add"),
  ...onePath.entries,
});
const cursor = v.object({ offset: v.number(), session_id: v.string() });

interface DropboxFile {
  /**
   * The random name of the bytes in `#contents`, which has nothing to do with the name that people
   * see.
   */
  contentName: string;
  name: string;
  serverModifiedAt: string;
  sizeBytes: number;
}

/** The folder of one application. */
export class DropboxFiles implements LocalService {
  readonly #contents;
  readonly #files;
  /**
   * The pieces of each unfinished upload, in order. They are held in memory only.
   */
  readonly #sessions = new Map<string, Buffer[]>();

  readonly routes;

  constructor(
    private readonly context: ServiceContext,
    private readonly accounts: DropboxAccounts,
  ) {
    this.#contents = context.createFiles("dropbox");
    this.#files = context.createRecord<DropboxFile[]>("dropbox-files", []);
    // Wraps each route so that the token is checked before any argument is read; without access, a
    // malformed request still gets the 401.
    const withAccess =
      (answer: (request: ReceivedRequest) => unknown) => (request: ReceivedRequest) => {
        this.accounts.requireAccess(request);
        return answer(request);
      };
    this.routes = {
      "POST /2/files/list_folder": withAccess(() => this.#list(0)),
      "POST /2/files/list_folder/continue": withAccess((request) =>
        this.#list(Number(request.read(v.object({ cursor: v.string() })).cursor)),
      ),
      "POST /2/files/upload": withAccess((request) =>
        this.#store(readArgument(request, commit).path, request.body),
      ),
      "POST /2/files/upload_session/start": withAccess(({ body }) => {
        const id = randomUUID();
        // The body of the start request is already the first piece.
        this.#sessions.set(id, [body]);
        return { session_id: id };
      }),
      "POST /2/files/upload_session/append_v2": withAccess((request) => {
        const place = readArgument(request, v.object({ cursor })).cursor;
        // `#findSession` returns the session's own array, so pushing to it extends the session.
        this.#findSession(place, (error) => error).push(request.body);
        return null;
      }),
      "POST /2/files/upload_session/finish": withAccess((request) => {
        const argument = readArgument(request, v.object({ commit, cursor }));
        // The finish route reports the same errors one level deeper, under `lookup_failed`.
        const parts = this.#findSession(argument.cursor, (error) => ({
          ".tag": "lookup_failed",
          lookup_failed: error,
        }));
        // Comes after the offset check, so a finish with a wrong offset leaves the session open
        // for another try.
        this.#sessions.delete(argument.cursor.session_id);
        return this.#store(argument.commit.path, Buffer.concat([...parts, request.body]));
      }),
      "POST /2/files/download": withAccess((request) => {
        const { contentName } = this.#find(readArgument(request, onePath).path);
        return new Reply(this.#contents.read(contentName));
      }),
      "POST /2/files/delete_v2": withAccess((request) => {
        const file = this.#find(request.read(onePath).path);
        // The entry goes before the bytes, so the list doesn't name a file whose content is gone.
        this.#files.value = this.#files.value.filter(({ name }) => name !== file.name);
        this.#contents.remove(file.contentName);
        return { metadata: describe(file) };
      }),
    };
  }

  /**
   * The cursor is the position where the next page starts. With 7 files the pages hold 3, 3 and 1,
   * the cursors are "3", "6" and "9", and `has_more` is false on the last. Exactly 3 files make
   * one page, with nothing after it.
   */
  #list(start: number): object {
    const files = this.#files.value;
    const end = start + pageLength;
    const entries = files.slice(start, end).map(describe);
    return { cursor: String(end), entries, has_more: end < files.length };
  }

  #find(remotePath: string): DropboxFile {
    // Upper and lower case count as the same, because both sides are lowered.
    const file = this.#files.value.find(({ name }) => toPath(name) === remotePath.toLowerCase());
    if (!file) throw createDropboxRefusal(409, "path", { path: { ".tag": "not_found" } });
    return file;
  }

  /** Refuses pieces that don't go on where the last one ended, and says where that was. */
  #findSession(
    { offset, session_id: id }: v.InferOutput<typeof cursor>,
    wrap: (error: object) => object,
  ): Buffer[] {
    const parts = this.#sessions.get(id);
    if (!parts) throw createDropboxRefusal(409, "not_found", wrap({ ".tag": "not_found" }));
    // After pieces of 4 and 6 bytes only offset 10 goes on; offset 4 is refused with
    // `correct_offset` 10, from which the sender can resume.
    const length = parts.reduce((sum, part) => sum + part.length, 0);
    if (length === offset) return parts;
    const error = { ".tag": "incorrect_offset", correct_offset: length };
    throw createDropboxRefusal(409, "incorrect_offset", wrap(error));
  }

  /** The same file under the same name is one; another one gets a number. */
  #store(remotePath: string, content: Buffer): object {
    // Only the last part of the path is kept, so "/a/Save.zip" becomes "Save.zip".
    const { ext, name: title } = path.posix.parse(remotePath);
    let name = `${title}${ext}`;
    // If "Save.zip" is taken by other content, "Save (1).zip" is tried, then "Save (2).zip", until
    // a name is free or holds the same bytes.
    for (let number = 1; ; number += 1) {
      const taken = this.#files.value.find((file) => toPath(file.name) === toPath(name));
      if (!taken) break;
      // Sending the same upload again returns the first file and stores nothing new.
      if (this.#contents.read(taken.contentName).equals(content)) return describe(taken);
      name = `${title} (${number})${ext}`;
    }
    const serverModifiedAt = new Date(this.context.clock.now()).toISOString();
    const file = { contentName: randomUUID(), name, serverModifiedAt, sizeBytes: content.length };
    // Written before the entry is added, so a write that fails leaves no entry without content.
    this.#contents.write(file.contentName, content);
    this.#files.value = [...this.#files.value, file];
    return describe(file);
  }
}

function readArgument<Schema extends v.GenericSchema>(
  { headers }: ReceivedRequest,
  schema: Schema,
): v.InferOutput<Schema> {
  // The arguments travel in a header because the body is the file itself.
  return v.parse(schema, JSON.parse(String(headers["dropbox-api-arg"])));
}

function describe({ name, serverModifiedAt, sizeBytes }: DropboxFile): object {
  return {
    ".tag": "file",
    client_modified: serverModifiedAt,
    name,
    path_display: `/${name}`,
    path_lower: toPath(name),
    server_modified: serverModifiedAt,
    size: sizeBytes,
  };
}

function toPath(name: string): string {
  return `/${name.toLowerCase()}`;
}
