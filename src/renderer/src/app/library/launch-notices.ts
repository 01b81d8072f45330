/*
 * Chooses the text to show before a game starts on a Mac, first by system and then, for some
 * systems, by game. PS2, 3DS and PSP games each get a notice, GameCube and Wii games only if they
 * are recognized as one particular title. The platform isn't checked here, so the caller has to
 * ask on a Mac only; undefined means there is nothing to say.
 */
import type { LibraryGame } from "@retrovane/shared/library";

export interface MacCompatibilityLaunchNotice {
  body: string;
  lead: string;
  title: string;
}

/**
 * Compared as a whole with an uppercased code, so entries must be uppercase and keep their hyphen.
 */
const problematicPlayGameCodes = ["SCUS-97399", "SCUS-97481", "SCES-53133", "SCES-54206"];

/** What the user should know before the game starts on a Mac. */
export function resolveMacCompatibilityLaunchNotice(
  game: LibraryGame,
): MacCompatibilityLaunchNotice | undefined {
  const { systemId, title } = game;
  if (systemId === "ps2") return resolveMacPlaystation2Notice(game);
  if (systemId === "3ds") {
    return {
      body: "Retrovane quick saves are not available for 3DS on Mac yet. The game's normal save system still works.",
      lead: "Nintendo 3DS support on Mac is experimental.",
      title: "Mac 3DS Compatibility Notice",
    };
  }
  if (systemId === "psp") {
    return {
      body: "A few PSP titles can take around 10 seconds to reach full frame-rate speed after launch. This is expected for those games; once the session settles, PSP support is generally strong on Retrovane for Mac.",
      lead: "PSP support on Mac is stable, but some games need a short warm-up.",
      title: "Mac PSP Notice",
    };
  }
  const isForDolphin = systemId === "gamecube" || systemId === "wii";
  if (!isForDolphin || !shouldWarnAboutMacTwilightPrincess(game)) return undefined;
  return {
    body: "The current Mac Dolphin path can launch some GameCube and Wii games cleanly, but this title can drop to very low frame rates. The Linux and Windows builds remain the recommended way to play it for now.",
    lead: `${title} is not fully supported by Retrovane for Mac yet.`,
    title: "Mac Compatibility Notice",
  };
}

function resolveMacPlaystation2Notice(game: LibraryGame): MacCompatibilityLaunchNotice {
  const title = "Mac PS2 Compatibility Notice";
  return isKnownProblematicPlayGame(game)
    ? {
        body: "The Mac build currently uses the experimental Play! core for PlayStation 2. This game is known to reach gameplay with major visual bugs in Play!, so menus and cutscenes can look correct while gameplay renders incorrectly. Linux and Windows use PCSX2 and remain the recommended way to play this title for now.",
        lead: `${game.title} can launch through Retrovane for Mac, but this title has known Play! compatibility issues.`,
        title,
      }
    : {
        body: "Retrovane for Mac currently uses the Play! core for PlayStation 2. Some titles run well, but not every game will render, perform, or play correctly yet. The Linux and Windows builds use PCSX2 and remain the stronger PS2 path for now.",
        lead: "PlayStation 2 support on Mac is experimental.",
        title,
      };
}

/**
 * Either sign is enough: the code finds a game under any title, the name finds one without
 * metadata. The pattern covers each game with these words in its name, not just the listed codes.
 */
function isKnownProblematicPlayGame(game: LibraryGame): boolean {
  return (
    problematicPlayGameCodes.includes(readGameCode(game)) || isNamed(game, /\bgod\s+of\s+war\b/i)
  );
}

function shouldWarnAboutMacTwilightPrincess(game: LibraryGame): boolean {
  // Only the start of the code counts, so "gz2e01", uppercased to "GZ2E01", matches whatever
  // follows the first three characters.
  return /^(GZ2|RZD)/.test(readGameCode(game)) || isNamed(game, /\btwilight\s+princess\b/i);
}

/**
 * Without metadata the result is empty, which matches no code above and leaves the decision to the
 * name.
 */
function readGameCode({ remoteMetadata }: LibraryGame): string {
  return remoteMetadata?.gameCode?.toUpperCase() ?? "";
}

/**
 * The file name is a second chance for games whose title was changed. Patterns must not carry the
 * g flag, as test would then start the second search where the first one ended.
 */
function isNamed({ fileName, title }: LibraryGame, name: RegExp): boolean {
  return name.test(title) || name.test(fileName);
}
