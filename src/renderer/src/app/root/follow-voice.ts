import type { Application } from "./create-application.ts";

/** The voice chat follows the lobby that grants it, and the settings. */
export function followVoice({ audioVideo, lobby, voice }: Application): void {
  lobby.store.subscribe(({ snapshot }, before) => {
    if (snapshot !== before.snapshot) voice.followLobby(snapshot);
  });
  audioVideo.settings.store.subscribe(({ settings }, before) => {
    if (settings.voice !== before.settings.voice) voice.followSettings();
  });
}
