/*
 * Runs a path cutter with known folders over sample texts and compares the results. The table
 * covers paths recognised by how they start, known folders in several spellings, and texts that
 * must stay as they are. A second test feeds in very long rows of separators, where a careless
 * pattern would backtrack for far too long.
 */
import { expect, it } from "vitest";
import { createPathCutter } from "./cut-paths.ts";

/**
 * The application lies inside a private folder, so its files keep their names only because it is
 * replaced first. "/" and "D:\" are bare roots and yield no pattern, which is why D:\Games
 * survives below.
 */
const cutPaths = createPathCutter({
  application: "/home/ann/Retrovane Desktop/dist",
  private: ["/home/ann", "C:\\Users\\Ann Smith", "/data/Profil für Ann", "/", "D:\\"],
});

it.each([
  ["/home/bob/roms/game.sfc is damaged", "[path] is damaged"],
  ["Reading /home/bob/roms/game.sfc, then (/tmp/x)", "Reading [path] then ([path])"],
  ["open '/home/bob/My Games/Super Game (USA).sfc'", "open '[path]'"],
  ["open /home/bob/My Old Games/game.sfc failed", "open [path] failed"],
  ["from /home/bob/a to /home/bob/b", "from [path] to [path]"],
  ["error:/home/bob/game.sfc", "error:/home/bob/game.sfc"],
  ["/usr/lib/core.so", "/usr/lib/core.so"],
  ["C:\\Users\\bob\\game.sfc and D:\\Games\\game.sfc", "[path] and D:\\Games\\game.sfc"],
  ["at file:///Users/bob/app.js", "at file:///[path]"],
  ["C:\\Users\\Ann Smith\\game.sfc failed", "[path] failed"],
  ["c:/users/ann smith/game.sfc failed", "[path] failed"],
  ['{"file":"C:\\\\Users\\\\Ann Smith\\\\game.sfc"}', '{"file":"[path]"}'],
  ["at file:///C:/Users/Ann%20Smith/app.js:3", "at file:///[path]"],
  ["error:/home/ann/game.sfc", "error:[path]"],
  ["The folder /home/ann.", "The folder [path]"],
  ["error:/home/anna/game.sfc", "error:/home/anna/game.sfc"],
  ["in /data/Profil für Ann/settings.json", "in [path]"],
  ["at play (/home/ann/Retrovane Desktop/dist/main/a.cjs:1:2)", "at play (app:///main/a.cjs:1:2)"],
  ["file:///home/ann/Retrovane%20Desktop/dist/renderer/a.js", "app:///renderer/a.js"],
  ["https://example.test/home/ann", "https://example.test/home/ann"],
])("cuts the paths of %j", (text, cut) => {
  expect(cutPaths(text)).toBe(cut);
});

it.each(["/", "\\", "file:/"])("isn't held up by a long row of %j", (start) => {
  // Repeats only the last character, so "file:/" grows more slashes rather than more schemes.
  const text = start + start.slice(-1).repeat(500_000);
  expect(cutPaths(text)).toBe(text);
});
