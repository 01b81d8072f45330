import type { Application } from "./create-application.ts";

/** The voice chat follows the lobby that grants it, and the settings. */
export function followVoice({ audioVideo, services, voice }: Application): void {
  services.onDesktopNetplayLobbyStateChanged(voice.followLobby);
  audioVideo.settings.store.subscribe(({ settings }, before) => {
    if (settings.voice !== before.settings.voice) voice.followSettings();
  });
}
