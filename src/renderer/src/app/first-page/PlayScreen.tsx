/*
 * Shows the running game with its action buttons and passes the keyboard on to it while mounted.
 * Key events only update a set of held codes, and each change of it sends the whole input state,
 * not the single key. Buttons and shortcuts run the same table of actions, with `attempt` around
 * each call.
 */
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import { Camera, Clapperboard, Download, Save, X } from "lucide-react";
import { useEffect } from "react";
import { desktop } from "../../desktop.ts";
import { IconButton, Tooltip } from "../../ui-kit/index.ts";
import type { Attempt } from "./FirstPage.tsx";
import styles from "./first-page.module.css";
import { GameCanvas } from "./GameCanvas.tsx";
import { createKeyboard } from "./keyboard.ts";

interface PlayScreenProps {
  attempt: Attempt;
  session: RunnerActiveSession;
}

/**
 * Shared by saving and loading, so that Load asks for the slot that Save wrote.
 */
const quickSlotId = "quick-save";

/**
 * `code` is compared with `KeyboardEvent.code`, which names the physical key whatever the keyboard
 * layout. An action without `done` passes no success message.
 */
const actions = [
  {
    code: "Digit1",
    icon: Save,
    label: "Save (1)",
    done: "State saved",
    run: (sessionId: string) => desktop.saveState({ sessionId, slotId: quickSlotId }),
  },
  {
    code: "Digit2",
    icon: Download,
    label: "Load (2)",
    done: "State loaded",
    run: (sessionId: string) => desktop.loadState({ sessionId, slotId: quickSlotId }),
  },
  {
    code: "Digit6",
    icon: Camera,
    label: "Screenshot (6)",
    done: "Screenshot kept",
    run: (sessionId: string) => desktop.captureScreenshot({ sessionId }),
  },
  {
    code: "Digit7",
    icon: Clapperboard,
    label: "Keep the last half minute (7)",
    done: "Clip kept",
    run: (sessionId: string) => desktop.saveReplayClip({ sessionId }),
  },
  {
    code: "Escape",
    icon: X,
    label: "Close the game (Esc)",
    run: (sessionId: string) => desktop.closeRom({ sessionId }),
  },
];

export function PlayScreen({ attempt, session }: PlayScreenProps) {
  const { platformId, sessionId } = session;

  // biome-ignore lint/correctness/useExhaustiveDependencies: one keyboard for one session
  useEffect(() => {
    const heldCodes = new Set<string>();
    // Works without settings at first, so that keys count before the settings arrive. `send` and
    // `press` read the variable at each call and so pick up the replacement; held codes stay
    // valid, as they are raw keys.
    let keyboard = createKeyboard(null, platformId);
    desktop.getControllerSettings().then((settings) => {
      keyboard = createKeyboard(settings, platformId);
    });
    const send = () =>
      attempt(() =>
        desktop.setInputState({ inputState: keyboard.readInputState(heldCodes), sessionId }),
      );

    const act = (pressedCode: string) => {
      const action = actions.find(({ code }) => code === pressedCode);
      if (action) attempt(() => action.run(sessionId), action.done);
    };

    // Held for long, Esc leaves full screen: only its release tells which of the two is meant.
    let isEscapeShort = false;
    const press = (event: KeyboardEvent) => {
      // A tap sends one keydown with `repeat` false, so the release closes the game. Holding sends
      // repeats, which set this to false, and the release does nothing.
      if (event.code === "Escape") isEscapeShort = !event.repeat;
      else if (!event.repeat) act(event.code);
      if (!keyboard.plays(event.code)) return;
      // Comes before the check for repeats, so that a held arrow key doesn't scroll the page
      // either.
      event.preventDefault();
      if (event.repeat) return;
      heldCodes.add(event.code);
      send();
    };
    const release = (event: KeyboardEvent) => {
      if (event.code === "Escape" && isEscapeShort) act(event.code);
      // `delete` is true only for a code that was held, so releasing a key that the game doesn't
      // use sends nothing.
      if (heldCodes.delete(event.code)) send();
    };
    // A window without focus gets no keyup, so a key held while switching away would stay pressed
    // in the game.
    const releaseAll = () => {
      heldCodes.clear();
      send();
    };
    window.addEventListener("keydown", press);
    window.addEventListener("keyup", release);
    window.addEventListener("blur", releaseAll);
    return () => {
      window.removeEventListener("keydown", press);
      window.removeEventListener("keyup", release);
      window.removeEventListener("blur", releaseAll);
    };
  }, [platformId, sessionId]);

  return (
    <main className={styles.play} aria-label={session.title}>
      <GameCanvas sessionId={sessionId} />
      <div className={styles.actions}>
        {actions.map(({ done, icon: Icon, label, run }) => (
          <Tooltip key={label} content={label}>
            <IconButton
              aria-label={label}
              onClick={(event) => {
                // The keyboard belongs to the game again.
                event.currentTarget.blur();
                attempt(() => run(sessionId), done);
              }}
            >
              <Icon size={16} aria-hidden="true" />
            </IconButton>
          </Tooltip>
        ))}
      </div>
    </main>
  );
}
