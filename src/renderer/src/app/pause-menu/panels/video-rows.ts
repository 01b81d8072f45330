/*
 * Builds the rows of the video panel as plain data, in which an option carries its label, whether
 * it is current, and the function that applies it. Aspect ratio, scaling and the frame counter go
 * to the settings, while shader and performance mode go to the runtime setters. The core graphics
 * row is built apart, because it weighs the game's own profile, the app default and what the
 * console supports. The rows hold the values of the moment they were built, so a change shows only
 * in newly built ones.
 */
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import type { DesktopCoreGraphicsProfile } from "@retrovane/shared/settings";
import {
  isCoreGraphicsProfileNativeOnlyForPlatform,
  resolveCoreGraphicsProfileDescriptor,
  resolveCoreGraphicsProfileDescriptorsForPlatform,
  resolveCoreGraphicsProfileSupportNoticeForPlatform,
  resolveEffectiveCoreGraphicsProfileForPlatform,
} from "../../graphics/core-graphics-profiles.ts";
import { desktopShaderPresetDescriptors } from "../../graphics/shader-presets.ts";
import { type AudioVideo, resolveEffectiveVideoSettings } from "../../settings/audio-video.ts";
import { listChoices } from "../../settings/list-choices.ts";

export interface VideoRowOption {
  description?: string;
  isCurrent: boolean;
  label: string;
  choose(): unknown;
}

/**
 * For a switch the order of the options counts: the panel keys choose index 0 on left and index 1
 * on right, so Off has to come first.
 */
export interface VideoRow {
  /** Left is off and right is on. */
  isSwitch?: boolean;
  label: string;
  options: readonly VideoRowOption[];
  text: string;
}

interface VideoRowsOptions {
  audioVideo: AudioVideo;
  /** That of the running game; null takes that of the settings. */
  graphicsProfile: DesktopCoreGraphicsProfile | null;
  session: RunnerActiveSession;
  setCoreGraphicsProfile(profile: DesktopCoreGraphicsProfile | null): unknown;
}

/** What can be set in the video panel, with the steps that do it for keys and clicks alike. */
export function createVideoRows(options: VideoRowsOptions): readonly VideoRow[] {
  const { audioVideo } = options;
  // What is marked as current is what is in force now, with the session's overrides taken into
  // account. The saved settings alone would point at the wrong shader after a change during play.
  const video = resolveEffectiveVideoSettings(
    audioVideo.settings.current.video,
    audioVideo.store.getState().overrides,
  );
  // Called without their object from here on, so they must not depend on their receiver.
  const { setRuntimeShaderPreset, setRuntimeVideoPerformanceMode, setVideoSettings } = audioVideo;
  return [
    {
      label: "Aspect ratio",
      options: createChoices(
        { source: "Correct", wide: "Wide" },
        video.aspectRatio,
        (aspectRatio) => setVideoSettings({ aspectRatio }),
      ),
      text: "Correct keeps 3D consoles in their intended shape.",
    },
    {
      label: "Scaling",
      options: createChoices(
        { fit: "Fit", integer: "Integer", stretch: "Stretch" },
        video.scaling,
        (scaling) => setVideoSettings({ scaling }),
      ),
      text: "Fit fills the area. Integer keeps exact pixel steps.",
    },
    {
      label: "Shader",
      options: desktopShaderPresetDescriptors.map(({ description, id, label }) => ({
        choose: () => setRuntimeShaderPreset(id),
        description,
        isCurrent: id === video.shaderPresetId,
        label,
      })),
      text: "Apply a built-in look to live gameplay.",
    },
    {
      label: "Performance",
      options: createChoices(
        { auto: "Auto", performance: "Performance", quality: "Quality" },
        video.performanceMode,
        setRuntimeVideoPerformanceMode,
      ),
      text: "Auto starts at full speed and adapts under sustained video pressure.",
    },
    createCoreGraphicsRow(options),
    {
      isSwitch: true,
      label: "Frame counter",
      options: createOptions(
        [
          { label: "Off", value: false },
          { label: "On", value: true },
        ],
        video.showFrameRateCounter,
        (showFrameRateCounter) => setVideoSettings({ showFrameRateCounter }),
      ),
      text: "Show rendered FPS in the top-left corner.",
    },
  ];
}

function createCoreGraphicsRow({
  audioVideo,
  graphicsProfile,
  session,
  setCoreGraphicsProfile,
}: VideoRowsOptions): VideoRow {
  const { coreGraphicsProfile: appDefault } = audioVideo.settings.current.video;
  // A session that names no profile counts as running the app default.
  const { coreGraphicsProfile: running = appDefault, platformId } = session;
  const nameWhatCounts = (profile: DesktopCoreGraphicsProfile) =>
    resolveCoreGraphicsProfileDescriptor(
      resolveEffectiveCoreGraphicsProfileForPlatform(platformId, profile),
    ).label;
  // On a native-only console any profile chosen for the game shows as native: with "sharp" chosen,
  // the native option is current. Null stays null and marks the app default.
  const isNativeOnly = isCoreGraphicsProfileNativeOnlyForPlatform(platformId);
  const next = nameWhatCounts(graphicsProfile ?? appDefault);
  return {
    label: "Core graphics",
    options: createOptions(
      [
        { label: `App default (${nameWhatCounts(appDefault)})`, value: null },
        ...resolveCoreGraphicsProfileDescriptorsForPlatform(platformId),
      ],
      graphicsProfile && isNativeOnly ? "native" : graphicsProfile,
      setCoreGraphicsProfile,
    ),
    text:
      resolveCoreGraphicsProfileSupportNoticeForPlatform(platformId) ??
      `Running ${resolveCoreGraphicsProfileDescriptor(running).label}. Next launch uses ${next}.`,
  };
}

/**
 * NoInfer leaves the type to be taken from current alone, so a label that is missing for one of
 * its values doesn't compile.
 */
function createChoices<Value extends string>(
  labels: Readonly<Record<NoInfer<Value>, string>>,
  current: Value,
  choose: (value: NoInfer<Value>) => unknown,
): VideoRowOption[] {
  return createOptions(listChoices<Value>(labels), current, choose);
}

function createOptions<Value>(
  options: readonly { label: string; value: NoInfer<Value> }[],
  current: Value,
  choose: (value: NoInfer<Value>) => unknown,
): VideoRowOption[] {
  // Values are compared by identity, which fits the strings, booleans and null used here. If none
  // matches, no option is current, and the panel keys step from the first.
  return options.map(({ label, value }) => ({
    choose: () => choose(value),
    isCurrent: value === current,
    label,
  }));
}
