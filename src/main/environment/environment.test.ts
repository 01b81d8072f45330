import { mkdirSync } from "node:fs";
import { chown, mkdir, stat, writeFile } from "node:fs/promises";
import path from "node:path";
import {
  createTestFolder,
  type TestFiles,
  writeFiles,
} from "@retrovane/node-kit/testing/test-files";
import { app } from "electron";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { loadDesktopEnvironment } from "./environment-files.ts";
import {
  configureDesktopProfilePaths,
  normalizeProfileName,
  protectProfileFolders,
} from "./profile.ts";

vi.mock("node:fs", async (importOriginal) => {
  const fs = await importOriginal<typeof import("node:fs")>();
  return { ...fs, mkdirSync: vi.fn(fs.mkdirSync) };
});

let folder: string;
const environment = process.env;

beforeEach(async () => {
  folder = await createTestFolder();
  process.env = { ...environment };
});

afterEach(() => {
  process.env = environment;
  vi.restoreAllMocks();
});

describe("the environment files", () => {
  async function load(files: TestFiles): Promise<string | undefined> {
    const tree = { "tree/.git/HEAD": "", "tree/application/main": "", "tree/folder/notes": "" };
    await writeFiles(folder, { ...tree, ...files });
    vi.spyOn(process, "cwd").mockReturnValue(path.join(folder, "tree", "folder"));
    vi.spyOn(app, "getAppPath").mockReturnValue(path.join(folder, "tree", "application"));
    loadDesktopEnvironment();
    return process.env.RETROVANE_TEST;
  }

  const value = "RETROVANE_TEST";

  it.each<[TestFiles, string | undefined]>([
    [
      { "tree/folder/.env.local": `${value}=local`, "tree/folder/.env": `${value}=shared` },
      "local",
    ],
    [{ "tree/folder/.env": `${value}=near`, "tree/.env.local": `${value}=far` }, "near"],
    [{ "tree/folder/apps/desktop/.env": `${value}="in quotes" # note` }, "in quotes"],
    [{ "tree/.env": `${value}=top` }, "top"],
    [{ ".env": `${value}=above the tree` }, undefined],
    [{ "tree/application/.env": `${value}=application`, "tree/.env": `${value}=top` }, "top"],
  ])("%j set %j", async (files, expected) => {
    expect(await load(files)).toBe(expected);
  });

  it("never change what is set, even to nothing", async () => {
    process.env.RETROVANE_TEST = "";
    expect(await load({ "tree/folder/.env": `${value}=file` })).toBe("");
  });

  it.runIf(process.getuid?.() === 0)("don't count when others have written them", async () => {
    const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
    await writeFiles(folder, { "tree/.env": `${value}=theirs`, "tree/application/main": "" });
    await chown(path.join(folder, "tree/.env"), 12345, 12345);
    expect(await load({})).toBeUndefined();
    expect(warn).toHaveBeenCalledOnce();

    await chown(path.join(folder, "tree/application"), 12345, 12345);
    expect(await load({})).toBe("theirs");
  });

  it.each<[TestFiles, string | undefined]>([
    [{ "tree/application/.env": `${value}=own`, "tree/installation/.env": `${value}=far` }, "own"],
    [{ "tree/installation/.env": `${value}=beside the program` }, "beside the program"],
    [{ "tree/folder/.env": `${value}=working folder`, "tree/.env": `${value}=above` }, undefined],
  ])("%j set %j for an installed application", async (files, expected) => {
    vi.spyOn(app, "isPackaged", "get").mockReturnValue(true);
    Object.assign(process, { resourcesPath: path.join(folder, "tree/installation/resources") });
    expect(await load(files)).toBe(expected);
  });
});

describe("the profile", () => {
  it.each([
    [" my profile!! ", "my-profile-"],
    ["  ", null],
    [undefined, null],
  ])("%j is called %j", (name, expected) => {
    expect(normalizeProfileName(name)).toBe(expected);
  });

  it("moves all that the application keeps into its folder", () => {
    vi.spyOn(console, "info").mockImplementation(() => {});
    vi.spyOn(process, "cwd").mockReturnValue(folder);
    process.env.RETROVANE_DESKTOP_PROFILE = "a";
    process.env.RETROVANE_DESKTOP_PROFILE_ROOT = "profiles";
    configureDesktopProfilePaths();
    const names = ["userData", "sessionData", "logs", "crashDumps"] as const;
    expect(names.map((name) => path.relative(folder, app.getPath(name)))).toEqual(
      ["user-data", "session-data", "logs", "crash-dumps"].map((name) =>
        path.join("profiles", "a", name),
      ),
    );
  });
});

it.runIf(process.platform !== "win32")("keeps the profile from other users", async () => {
  await mkdir(path.join(folder, "mine", "user-data"), { mode: 0o755, recursive: true });
  Object.assign(process.env, {
    RETROVANE_DESKTOP_PROFILE: "mine",
    RETROVANE_DESKTOP_PROFILE_ROOT: folder,
  });
  configureDesktopProfilePaths();
  protectProfileFolders();
  for (const name of ["userData", "logs"] as const) {
    expect((await stat(app.getPath(name))).mode & 0o777).toBe(0o700);
  }
});

it("starts on a full disk, but not with a folder that can't be used", async () => {
  Object.assign(process.env, {
    RETROVANE_DESKTOP_PROFILE: "mine",
    RETROVANE_DESKTOP_PROFILE_ROOT: folder,
  });
  configureDesktopProfilePaths();
  await writeFile(path.join(folder, "mine"), "no folder");
  expect(protectProfileFolders).toThrow(`${path.join("mine", "user-data")} can't be used:`);

  const warn = vi.spyOn(console, "warn").mockReturnValue();
  vi.mocked(mkdirSync).mockImplementation(() => {
    throw Object.assign(new Error("no space left on device"), { code: "ENOSPC" });
  });
  protectProfileFolders();
  expect(warn).toHaveBeenCalledWith(expect.stringContaining("can't be made: no space left"));
});
