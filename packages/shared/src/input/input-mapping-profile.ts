import type { PlatformId } from "../platform/index.ts";
import type { CoreInputBinding } from "./core-input-mapping-profiles.ts";
import type { InputBindingSource } from "./input-binding-source.ts";
import type { EmulatorAnalogTarget } from "./system-controls.ts";
import type { EmulatorButtonId, MenuActionId } from "./vocabulary.ts";

export interface GameplayInputBinding {
  /** Null for a plain button, absent in shortcut bindings. */
  analogTarget?: EmulatorAnalogTarget | null;
  buttonId: EmulatorButtonId;
  playerIndex: number;
  source: InputBindingSource;
}

export interface MenuInputBinding {
  actionId: MenuActionId;
  /** The assigned pad and its player; absent when any pad or the keyboard will do. */
  controllerId?: string;
  playerIndex?: number;
  source: InputBindingSource;
}

/** What the input reader works from while a game runs. */
export interface DesktopInputMappingProfile {
  gameplayBindings: GameplayInputBinding[];
  id: string;
  maxControllers: number;
  menuBindings: MenuInputBinding[];
  /** The buttons that combine with Menu; the gameplay bindings serve when absent. */
  shortcutBindings?: GameplayInputBinding[];
  title: string;
}

/** One player's remapped controls, for the running session only. */
export interface TemporaryCoreMappingOverride {
  bindings: CoreInputBinding[];
  controllerId: string;
  coreId: string;
  playerIndex: number;
  sessionId: string;
  systemId: PlatformId;
}
