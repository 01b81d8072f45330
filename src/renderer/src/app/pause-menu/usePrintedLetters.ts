import { isPadDeviceId } from "@retrovane/shared/input";
import { useStore } from "zustand";
import { isRightButtonA } from "../controllers/controller-descriptor.ts";
import { useApplication } from "../root/ApplicationContext.ts";

const swappedLetters: Record<string, string> = { A: "B", B: "A", X: "Y", Y: "X" };

/** Gives hints the letters that are printed on the pad that opened the menu, else on Player 1's. */
export function usePrintedLetters(): (hint: string) => string {
  const { gameplayInput, pauseMenu } = useApplication();
  const menuOwner = useStore(pauseMenu.store, (state) => state.menuOwner);
  const ownerId = menuOwner?.controllerId;
  const controllerId = isPadDeviceId(ownerId) ? ownerId : gameplayInput.getPadOfPlayer(0);
  if (!controllerId || !isRightButtonA(controllerId)) return (hint) => hint;
  return (hint) => hint.replace(/\b[ABXY]\b/g, (letter) => swappedLetters[letter] ?? letter);
}
