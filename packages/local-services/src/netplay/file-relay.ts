/*
 * Passes files from an uploader to a downloader in pieces. Code in this program creates a Transfer
 * and gives each side a grant with its own token; the routes then find the transfer by id and
 * token and leave the work to it. A Transfer hashes its pieces in order as they come and reports
 * readiness or damage when the last gap closes. Pieces can be fetched while others are still
 * missing.
 */
import { createHash, randomUUID } from "node:crypto";
import {
  createFileRelayChunkPlan,
  type FileRelayTransferGrant,
  type FileRelayTransferStatus,
  resolveFileRelayChunkRange,
} from "@retrovane/file-relay-sdk";
import { type ReceivedRequest, Refusal } from "../frame/received-request.ts";
import { type LocalService, Reply } from "../frame/service.ts";
import { createToken } from "./place.ts";

const chunkSizeBytes = 1024 * 1024;
/**
 * Counted from the last status request, upload or download of a piece, each of which starts the
 * time anew.
 */
const unusedMs = 5 * 60_000;

export const largestTransferBytes = 1024 * 1024 * 1024;

interface TransferOptions {
  /** Called once every piece has come, and what they make up is what was announced. */
  onReady?: () => void;
  sha256: string;
  sizeBytes: number;
}

/** Keeps a file in pieces, in memory, until nobody has asked for it for long. */
export class FileRelay implements LocalService {
  readonly #transfers = new Map<string, Transfer>();

  readonly routes = {
    "GET /v1/transfers/:id/status": (request: ReceivedRequest) =>
      this.#find(request, "upload", "download").status,
    "PUT /v1/transfers/:id/chunks/:index": (request: ReceivedRequest) => {
      this.#find(request, "upload").receive(Number(request.parameters.index), request.body);
      return {};
    },
    "GET /v1/transfers/:id/chunks/:index": (request: ReceivedRequest) =>
      new Reply(this.#find(request, "download").give(Number(request.parameters.index)), {
        "content-type": "application/octet-stream",
      }),
  };

  create(options: TransferOptions): Transfer {
    // The callback names transfer before it is assigned, which works because the timer runs it
    // only later.
    const transfer = new Transfer(options, () => this.#transfers.delete(transfer.id));
    this.#transfers.set(transfer.id, transfer);
    return transfer;
  }

  #find({ headers, parameters }: ReceivedRequest, ...roles: Role[]): Transfer {
    const transfer = this.#transfers.get(parameters.id ?? "");
    if (!transfer) throw new Refusal(404, "There is no such transfer.");
    // One fitting role is enough: the status is open to both tokens, while each direction of the
    // pieces takes only its own.
    if (!roles.some((role) => headers.authorization === `Bearer ${transfer.tokens[role]}`)) {
      throw new Refusal(401, "The token isn't valid for this.");
    }
    return transfer;
  }
}

type Role = FileRelayTransferGrant["role"];

export class Transfer {
  readonly id = randomUUID();
  readonly tokens: Record<Role, string> = { download: createToken(), upload: createToken() };
  readonly #plan;
  readonly #pieces = new Map<number, Buffer>();
  /**
   * A set, so that fetching a piece twice doesn't count as progress.
   */
  readonly #fetched = new Set<number>();
  /** Of the pieces from the first on that have come without a gap. */
  readonly #hash = createHash("sha256");
  /**
   * Also the index of the piece that the hash needs next.
   */
  #hashedCount = 0;
  readonly #expiry;
  #failureReason: string | undefined;

  constructor(
    private readonly options: TransferOptions,
    remove: () => void,
  ) {
    this.#plan = createFileRelayChunkPlan({ chunkSizeBytes, sizeBytes: options.sizeBytes });
    this.#expiry = setTimeout(remove, unusedMs);
    // Without this a waiting timer would keep the program running for up to five minutes.
    this.#expiry.unref();
  }

  /** `origin` is the address by which the player reaches this program. */
  grant(role: Role, origin: string): FileRelayTransferGrant {
    const { sha256 } = this.options;
    const token = this.tokens[role];
    return { ...this.#plan, relayUrl: origin, role, sha256, token, transferId: this.id };
  }

  get status(): FileRelayTransferStatus {
    this.#expiry.refresh();
    return {
      ...this.#plan,
      ...(this.#failureReason !== undefined && { failureReason: this.#failureReason }),
      sha256: this.options.sha256,
      status: this.#describe(),
      transferId: this.id,
    };
  }

  get isReady(): boolean {
    return this.#hashedCount === this.#plan.chunkCount && this.#failureReason === undefined;
  }

  receive(index: number, bytes: Buffer): void {
    this.#expiry.refresh();
    // An index that the plan doesn't have is refused inside #findRange, before anything is stored.
    if (bytes.length !== this.#findRange(index).sizeBytes) {
      throw new Refusal(400, "The piece has another size than announced.");
    }
    // The first copy stays. Going on with a repeated piece of a complete file would call digest a
    // second time, which Node answers with an error.
    if (this.#pieces.has(index)) return;
    this.#pieces.set(index, bytes);
    // Pieces may come in any order. After 0 and 2 the count is 1; when 1 comes, the loop hashes 1
    // and 2 and the count is 3.
    for (let next = this.#pieces.get(this.#hashedCount); next; ) {
      this.#hash.update(next);
      this.#hashedCount += 1;
      next = this.#pieces.get(this.#hashedCount);
    }
    // Passes just once, with the piece that closes the last gap. isReady is true here before the
    // hash is compared, but nothing else can run in between.
    if (!this.isReady) return;
    if (this.#hash.digest("hex") === this.options.sha256) this.options.onReady?.();
    else this.#failureReason = "The file arrived damaged.";
  }

  give(index: number): Buffer {
    this.#expiry.refresh();
    // Called for its refusal alone: an impossible index gives 400, a piece still on its way 409.
    this.#findRange(index);
    const piece = this.#pieces.get(index);
    if (!piece) throw new Refusal(409, "This piece hasn't come yet.");
    this.#fetched.add(index);
    return piece;
  }

  /**
   * The order matters: a failure outranks everything, and fetched pieces count only after the
   * upload is whole. With 3 pieces, 1 fetched means "downloading" and 3 mean "complete".
   */
  #describe(): string {
    if (this.#failureReason !== undefined) return "failed";
    if (!this.isReady) return "uploading";
    if (this.#fetched.size === 0) return "ready";
    return this.#fetched.size === this.#plan.chunkCount ? "complete" : "downloading";
  }

  #findRange(index: number) {
    try {
      return resolveFileRelayChunkRange(this.#plan, index);
    } catch (error) {
      // Turns the SDK's error into an answer to the sender, whose index caused it.
      throw new Refusal(400, String(error));
    }
  }
}
