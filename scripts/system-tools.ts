/*
 * Describes the programs that the application and its tests need from the system, finds out which
 * are missing, and installs them or says how to. Each tool brings its own check, which looks at
 * the machine anew at every call, so the same list can be installed first and reported on
 * afterwards. Callers extend the search path before that, as commands are looked up in PATH.
 */
import { spawnSync } from "node:child_process";
import { accessSync, readdirSync } from "node:fs";
import path from "node:path";
import { findBrowser } from "@retrovane/chromium-shell/find-browser";
import { debianCorePackages } from "@retrovane/shared/platform";

interface SystemTool {
  name: string;
  /**
   * Where this is empty, installTools passes the tool over and no command is suggested for it.
   */
  debianPackages: string[];
  isInstalled(): boolean;
}

/**
 * On a 64-bit Intel machine this is /usr/lib/x86_64-linux-gnu/libretro.
 */
const debianCoreDirectory = `/usr/lib/${debianArchitecture()}-linux-gnu/libretro`;

export const browser: SystemTool = {
  name: "a browser (Chromium, Chrome or Edge)",
  debianPackages: ["chromium", "chromium-sandbox"],
  isInstalled: () => findBrowser() !== null,
};

export const emulatorCores: SystemTool = {
  name: "emulator cores",
  debianPackages: debianCorePackages,
  isInstalled: () => findCoreBundleDirectory() !== null,
};

export const mediaRuntime: SystemTool = {
  name: "GStreamer (sound and clips)",
  debianPackages: [
    "gstreamer1.0-tools",
    "gstreamer1.0-plugins-base",
    "gstreamer1.0-plugins-good",
    "gstreamer1.0-plugins-bad",
  ],
  isInstalled: () => isCommand("gst-launch-1.0"),
};

export const fileDialogs: SystemTool = {
  name: "file dialogs",
  debianPackages: ["zenity"],
  // Only Linux needs a program for this, and either of the two will do.
  isInstalled: () => process.platform !== "linux" || isCommand("zenity") || isCommand("kdialog"),
};

export const display: SystemTool = {
  name: `a display (run this on the desktop, or on a virtual one, from Debian's package xvfb: "Xvfb :9 & DISPLAY=:9 npm start")`,
  debianPackages: [],
  // One variable is set under X11, the other under Wayland; either is enough.
  isInstalled: () =>
    process.platform !== "linux" || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY),
};

export const virtualDisplay: SystemTool = {
  name: "a virtual display for the end-to-end tests",
  debianPackages: ["xvfb", "jwm"],
  // Unlike the file dialogs, this takes both programs together.
  isInstalled: () => process.platform !== "linux" || (isCommand("Xvfb") && isCommand("jwm")),
};

/** Installs what is missing, as root on Debian, or says how to; gives what is missing still. */
export function provideTools(tools: SystemTool[]): SystemTool[] {
  installTools(tools);
  return reportMissingTools(tools);
}

/**
 * Does nothing unless run as root where apt-get exists. On Windows there is no getuid, which gives
 * undefined and so ends here too. Failures of apt-get aren't looked at; they show when
 * reportMissingTools checks again.
 */
export function installTools(tools: SystemTool[]): void {
  const missing = tools.filter((tool) => tool.debianPackages.length > 0 && !tool.isInstalled());
  if (missing.length === 0 || process.getuid?.() !== 0 || !isCommand("apt-get")) return;
  console.log(`Installing ${missing.map((tool) => tool.name).join(", ")}...`);
  runAptGet("update");
  // One call for each tool: apt-get installs nothing at all when it doesn't know one of the
  // packages, and so the other tools still get theirs.
  for (const { debianPackages } of missing) {
    runAptGet("install", "-y", "--no-install-recommends", ...debianPackages);
  }
}

/**
 * With no input and a noninteractive front end, a package can't stop the start with a question.
 * Only errors are shown.
 */
function runAptGet(...args: string[]): void {
  spawnSync("apt-get", args, {
    env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
    stdio: ["ignore", "ignore", "inherit"],
  });
}

/**
 * Gives back the very objects it was passed, so callers can ask whether the result includes
 * "browser" or "display".
 */
export function reportMissingTools(tools: SystemTool[]): SystemTool[] {
  const missing = tools.filter((tool) => !tool.isInstalled());
  if (missing.length === 0) return missing;
  console.warn(`Missing: ${missing.map((tool) => tool.name).join(", ")}.`);
  const remedies = listRemedies(missing);
  if (remedies.length > 0) console.warn(`Install with: ${remedies.join("\n              ")}`);
  return missing;
}

/** Debian keeps its cores in one folder; the runner is told of it where none is bundled. */
export function findCoreBundleDirectory(): string | null {
  // The chosen folder goes before Debian's, but one without cores is passed over rather than taken
  // at its word.
  const directories = [process.env.RETROVANE_CORE_BUNDLE_DIR, debianCoreDirectory];
  return directories.find((directory) => directory && holdsCore(directory)) ?? null;
}

function holdsCore(directory: string): boolean {
  try {
    // A single file such as mgba_libretro.so is enough.
    return readdirSync(directory).some((name) => name.includes("_libretro."));
  } catch {
    // A folder that doesn't exist, can't be read or is a file holds no cores.
    return false;
  }
}

/** On macOS and Windows, GStreamer's own installer leaves the search path as it was. */
export function addGStreamerToSearchPath(): void {
  // On Windows the installer leaves variables instead: GSTREAMER_1_0_ROOT_MSVC_X86_64 set to
  // C:\gst adds C:\gst\bin. The folders go to the end, so what PATH already offers is found first.
  const folders =
    process.platform === "darwin"
      ? ["/Library/Frameworks/GStreamer.framework/Versions/1.0/bin"]
      : Object.entries(process.env)
          .filter(([name]) => name.startsWith("GSTREAMER_1_0_ROOT_"))
          .map(([, root = ""]) => path.join(root, "bin"));
  process.env.PATH = [process.env.PATH, ...folders].join(path.delimiter);
}

/**
 * On Linux one command covers all packages, and there is none when only the display is missing.
 * Elsewhere the browser has a command of its own and the rest is left to the documentation.
 */
function listRemedies(missing: SystemTool[]): string[] {
  if (process.platform === "linux") {
    const packages = missing.flatMap((tool) => tool.debianPackages);
    return packages.length > 0 ? [`sudo apt-get install ${packages.join(" ")}`] : [];
  }
  const browserCommand =
    process.platform === "darwin"
      ? "brew install --cask google-chrome"
      : "winget install Google.Chrome";
  return [
    ...(missing.includes(browser) ? [browserCommand] : []),
    ...(missing.some((tool) => tool !== browser)
      ? [`see docs/architecture.md, "System tools"`]
      : []),
  ];
}

/**
 * Looks for the file in each folder of PATH without running it. On Windows gst-launch-1.0 is
 * sought as gst-launch-1.0.exe.
 */
function isCommand(name: string): boolean {
  const folders = (process.env.PATH ?? "").split(path.delimiter);
  return folders.some((folder) => {
    try {
      accessSync(path.join(folder, process.platform === "win32" ? `${name}.exe` : name));
      return true;
    } catch {
      return false;
    }
  });
}

/**
 * Debian names these folders after the GNU architecture, where Node's arm64 is aarch64.
 */
function debianArchitecture(): string {
  return process.arch === "arm64" ? "aarch64" : "x86_64";
}
