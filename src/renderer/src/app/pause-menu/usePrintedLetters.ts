import { isPadDeviceId } from "@retrovane/shared/input";
import { useStore } from "zustand";
import { createLetterPrinter } from "../controllers/printed-letters.ts";
import { useApplication } from "../root/ApplicationContext.ts";

/** Gives hints the letters that are printed on the pad that opened the menu, else on Player 1's. */
export function usePrintedLetters(): (hint: string) => string {
  const { controllerAssignments, controllers, gameplayInput, pauseMenu } = useApplication();
  const menuOwner = useStore(pauseMenu.store, (state) => state.menuOwner);
  useStore(controllers.store, (state) => state.controllerSettings);
  const ownerId = menuOwner?.controllerId;
  const controllerId = isPadDeviceId(ownerId) ? ownerId : gameplayInput.getPadOfPlayer(0);
  if (!controllerId) return (hint) => hint;
  return createLetterPrinter(controllerId, controllerAssignments.readSettings());
}
