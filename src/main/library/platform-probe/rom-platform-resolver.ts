/*
 * Decides from a file's extension how to find its console: by markers in its first bytes, by words
 * in its path, by its name, or by the files that a sheet or playlist refers to. Folders and
 * archives share one route, since files are reached through a FilePlace. Playlists may lead to
 * further playlists, so a set of visited ones travels along. Answers come from the platforms given
 * to the constructor, and a console that isn't among them gives undefined.
 */
import path from "node:path";
import { normalizeFileExtension } from "@retrovane/node-kit/file-extension";
import {
  type PlatformDescriptor,
  type PlatformId,
  resolvePlatformForFileName,
} from "@retrovane/shared/platform";
import type { ArchivePlace } from "../disc-images/archive-place.ts";
import { findNamedFile } from "../disc-images/disc-image.ts";
import { type FilePlace, FolderPlace } from "../disc-images/file-place.ts";
import { readSheet } from "../disc-images/sheet.ts";
import {
  isPlainText,
  resolvePlatformSignature,
  signatureProbeByteLength,
} from "./binary-signatures.ts";
import { isMusicPlaylist, isMusicSheet } from "./music.ts";
import { resolveDiscImagePlatformHint, resolveDolphinPlatformHint } from "./path-hints.ts";

/** Finds the console of a game file; absent means that the file is no game. */
export class DesktopRomPlatformResolver {
  constructor(private readonly platforms: readonly PlatformDescriptor[]) {}

  resolveFilePath(
    filePath: string,
    folders = new FolderPlace(),
  ): Promise<PlatformDescriptor | undefined> {
    // A new set for each lookup: it guards against loops within one search and must not make a
    // later search skip a playlist.
    return this.resolve(filePath, folders, new Set());
  }

  resolveArchiveEntryPath(
    entryPath: string,
    archive: ArchivePlace,
  ): Promise<PlatformDescriptor | undefined> {
    return this.resolve(entryPath, archive, new Set());
  }

  private async resolve(
    filePath: string,
    place: FilePlace,
    visitedPlaylists: Set<string>,
  ): Promise<PlatformDescriptor | undefined> {
    switch (normalizeFileExtension(filePath)) {
      case "cue":
        return this.resolveCue(filePath, place);
      case "m3u":
        return this.resolvePlaylist(filePath, place, visitedPlaylists);
      case "gdi":
        return this.find("dreamcast");
      case "ccd":
      case "toc":
        return this.resolveSaturnSheet(filePath, place);
      case "bin":
      case "iso":
        // What the image holds outranks its name: a GameCube disc in a folder "Wii" gives
        // "gamecube".
        return (await this.resolveSignature(filePath, place)) ?? this.resolveByName(filePath);
      case "img":
      case "mdf":
      case "nrg":
        return (
          (await this.resolveSignature(filePath, place)) ??
          this.find(resolveDiscImagePlatformHint(filePath))
        );
      case "chd":
        // A chd is compressed, so its markers can't be searched for as text. Without a word in the
        // path it counts as "ps1", whereas a cso without one gives undefined.
        return this.find(resolveDiscImagePlatformHint(filePath) ?? "ps1");
      case "cso":
        return this.find(resolveDiscImagePlatformHint(filePath));
      case "rvz":
        return this.find(resolveDolphinPlatformHint(filePath) ?? "gamecube");
      case "dol":
      case "elf":
        return this.find(resolveDolphinPlatformHint(filePath));
      case "md": {
        // A cartridge shows itself by a zero byte within these 1024 bytes. An empty file has none
        // and is passed over like a readme.
        const prefix = await place.readPrefix(filePath, 1024);
        return prefix && !isPlainText(prefix) ? this.resolveByName(filePath) : undefined;
      }
      default:
        return this.resolveByName(filePath);
    }
  }

  /** The first track decides, then the sheet's path. */
  private async resolveCue(
    cuePath: string,
    place: FilePlace,
  ): Promise<PlatformDescriptor | undefined> {
    const hint = resolveDiscImagePlatformHint(cuePath);
    // Stops before the track is read, so that a folder named after an unsupported console isn't
    // overruled by a signature.
    if (hint && !this.find(hint)) return undefined;
    const sheet = await readSheet(cuePath, place);
    if (sheet && isMusicSheet(sheet.text)) return undefined;
    const [trackName] = sheet?.names ?? [];
    // A track that can't be found or has no marker leaves the decision to the path: "PS2/Game.cue"
    // with a missing track gives "ps2", and "Game.cue" gives "ps1".
    const trackPath = trackName && (await findNamedFile(cuePath, trackName, place));
    const signature = trackPath ? await this.resolveSignature(trackPath, place) : undefined;
    return signature ?? this.find(hint ?? "ps1");
  }

  /** Only Saturn games need such a sheet. For other consoles the image itself is the game. */
  private async resolveSaturnSheet(
    sheetPath: string,
    place: FilePlace,
  ): Promise<PlatformDescriptor | undefined> {
    // Comes first because the two checks below read more files, which only a Saturn sheet needs.
    const platform = await this.resolveImageSheet(sheetPath, place);
    if (platform?.id !== "saturn") return undefined;
    const isOfNoUse =
      (await hasCueSheet(sheetPath, place)) || (await lacksSubchannels(sheetPath, place));
    return isOfNoUse ? undefined : platform;
  }

  /** The console of the disc that a "ccd" or "toc" sheet describes. */
  private async resolveImageSheet(
    sheetPath: string,
    place: FilePlace,
  ): Promise<PlatformDescriptor | undefined> {
    const [imageName] = (await readSheet(sheetPath, place))?.names ?? [];
    const imagePath = imageName && (await place.find(sheetPath, imageName));
    const signature = imagePath ? await this.resolveSignature(imagePath, place) : undefined;
    // An absent or unmarked image counts as Saturn, the console for which such sheets are kept.
    return signature ?? this.find("saturn");
  }

  /** The first entry that tells its console decides; "ps1" is also what unclear discs resolve to. */
  private async resolvePlaylist(
    playlistPath: string,
    place: FilePlace,
    visitedPlaylists: Set<string>,
  ): Promise<PlatformDescriptor | undefined> {
    // Playlists can name themselves or each other. A second visit gives undefined, and the
    // caller's loop goes on to its next entry instead of recursing forever.
    const key = place.createKey(playlistPath);
    if (visitedPlaylists.has(key)) return undefined;
    visitedPlaylists.add(key);

    const hint = resolveDiscImagePlatformHint(playlistPath);
    if (hint && !this.find(hint)) return undefined;
    const playlist = await readSheet(playlistPath, place);
    if (!playlist) return this.resolveByName(playlistPath);
    if (isMusicPlaylist(playlist.names)) return undefined;

    // Both flags collect weaker evidence for the end of the search. sawSaturn also makes the loop
    // below distrust "ps1".
    let sawDreamcast = hint === "dreamcast";
    let sawSaturn = hint === "saturn";
    for (const name of playlist.names) {
      // A missing disc still gets a path, because the words in it may name the console.
      const discPath =
        (await findNamedFile(playlistPath, name, place)) ??
        path.join(path.dirname(playlistPath), name);
      const discHint = resolveDiscImagePlatformHint(discPath);
      // One disc in the folder of an unsupported console rules out the whole playlist.
      if (discHint && !this.find(discHint)) return undefined;

      const extension = normalizeFileExtension(discPath);
      if (["cdi", "gdi"].includes(extension)) sawDreamcast = true;
      if (["ccd", "chd", "cue", "toc"].includes(extension) && discHint === "saturn") {
        sawSaturn = true;
      }
      if (extension === "chd") {
        if (discHint) return this.find(discHint);
        continue;
      }
      const platform = await this.resolveDisc(discPath, place, visitedPlaylists);
      // In "Saturn/Game.m3u" a cue whose track holds "PSX.EXE" resolves to "ps1". With sawSaturn
      // set that answer is skipped, and the playlist ends up as "saturn".
      if (platform && !(platform.id === "ps1" && sawSaturn)) return platform;
    }
    // Reached when no entry settled it: two cdi files without markers give "dreamcast". That flag
    // wins if both are set.
    return this.find(sawDreamcast ? "dreamcast" : sawSaturn ? "saturn" : "ps1");
  }

  private resolveDisc(
    discPath: string,
    place: FilePlace,
    visitedPlaylists: Set<string>,
  ): Promise<PlatformDescriptor | undefined> {
    // Sheets skip the checks of resolveSaturnSheet here, so a ccd with a PlayStation image gives
    // "ps1" in a playlist but undefined on its own. Other discs get no fallback by name, which
    // lets later entries decide.
    switch (normalizeFileExtension(discPath)) {
      case "ccd":
      case "toc":
        return this.resolveImageSheet(discPath, place);
      case "cue":
      case "gdi":
      case "m3u":
        return this.resolve(discPath, place, visitedPlaylists);
      default:
        return this.resolveSignature(discPath, place);
    }
  }

  private async resolveSignature(
    filePath: string,
    place: FilePlace,
  ): Promise<PlatformDescriptor | undefined> {
    const prefix = await place.readPrefix(filePath, signatureProbeByteLength);
    // Undefined for a file without a prefix, without a marker, or with the marker of a console not
    // in the list.
    return prefix && this.find(resolvePlatformSignature(prefix));
  }

  private resolveByName(filePath: string): PlatformDescriptor | undefined {
    return resolvePlatformForFileName(filePath, this.platforms) ?? undefined;
  }

  private find(platformId: PlatformId | undefined): PlatformDescriptor | undefined {
    return this.platforms.find((platform) => platform.id === platformId);
  }
}

/** True when a cue sheet beside the given one describes the same image. */
async function hasCueSheet(sheetPath: string, place: FilePlace): Promise<boolean> {
  const cuePath = await place.find(sheetPath, `${path.parse(sheetPath).name}.cue`);
  const cueSheet = cuePath && (await readSheet(cuePath, place));
  const [imageName = ""] = (await readSheet(sheetPath, place))?.names ?? [];
  // Sharing the base name isn't enough. A Game.cue that names "lost.bin" leaves Game.ccd in use.
  return cueSheet ? cueSheet.names.includes(imageName) : false;
}

/** Emulators refuse an image whose sheet promises more files than there are. */
async function lacksSubchannels(sheetPath: string, place: FilePlace): Promise<boolean> {
  const names = (await readSheet(sheetPath, place))?.names ?? [];
  // The first name is the image, the rest are its companions, such as subchannels.
  const [hasImage, ...hasOthers] = await Promise.all(
    names.map(async (name) => {
      const filePath = await place.find(sheetPath, name);
      return filePath !== undefined && (await place.readPrefix(filePath, 1)) !== undefined;
    }),
  );
  // Only an image that is there while a companion is absent counts. A missing image or a sheet
  // without names gives false.
  return hasImage === true && hasOthers.includes(false);
}
