/*
 * Lets a player remap a controller for the running game without changing the saved profile. The
 * card first settles which player and which device are meant, then looks up an override for that
 * pair. The mapper builds on that override, or on the saved profile when there is none, and stores
 * each captured input as a new override. Both components watch the override store, so a capture or
 * a reset shows up in each.
 */
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import {
  type ControllerDeviceId,
  isPadDeviceId,
  resolveCoreInputMappingProfileForController,
} from "@retrovane/shared/input";
import { useState } from "react";
import { useStore } from "zustand";
import { Button } from "../../../ui-kit/index.ts";
import {
  bindSystemControl,
  createSystemMappingTargets,
  resolveControllerControlId,
} from "../../controller-settings/console-mappings.ts";
import { ControllerMappingCaptureOverlay } from "../../controller-settings/overlays/ControllerMappingCaptureOverlay.tsx";
import { createFallbackControllerSettingsSnapshot } from "../../controllers/controller-input-profile.ts";
import { findTemporaryCoreMapping } from "../../controllers/temporary-core-mappings.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import styles from "../pause-menu.module.css";
import { createControllerAssignmentOptions, type PlayerRow } from "./player-controllers.ts";

interface TemporaryMappingProps {
  /** Whose controller is meant when nobody's opened the menu. */
  selectedPlayer: PlayerRow | undefined;
  session: RunnerActiveSession;
}

/** Lets one player's controller mean something else until the game ends. */
export function TemporaryMapping({ selectedPlayer, session }: TemporaryMappingProps) {
  const { controllers, gameplayInput, pauseMenu, temporaryCoreMappings } = useApplication();
  const { connectedControllers } = useStore(controllers.store);
  const overrides = useStore(temporaryCoreMappings.store, (state) => state.overrides);
  const menuOwner = useStore(pauseMenu.store, (state) => state.menuOwner);
  // Being true is not enough to show the mapper: a controller must be known as well, so it
  // disappears if the device can no longer be resolved.
  const [isMapping, setIsMapping] = useState(false);
  // Whoever opened the menu comes before the selected player, and with neither the first player is
  // meant. A menu owner with playerIndex 1 is shown as "Player 2".
  const { playerIndex = 0 } = menuOwner ?? selectedPlayer ?? {};
  const { controllerId: ownId, hasKeyboard } = selectedPlayer ?? {};
  // True for an assigned pad that isn't connected at the moment. A keyboard or a missing id
  // doesn't count as away.
  const isAway = isPadDeviceId(ownId) && !connectedControllers.some(({ id }) => id === ownId);
  // Without a place of its own the keyboard plays for the first player.
  const keyboardId = hasKeyboard || (isAway && playerIndex === 0) ? "keyboard" : undefined;
  // An absent pad is replaced by the one that plays for this player now, and failing that by the
  // keyboard if it is allowed. Say player index 0 has lost a pad and no other took over: the
  // result is "keyboard". For index 1 without a keyboard it is undefined, which disables both
  // buttons.
  const selectedId = isAway
    ? (gameplayInput.getPadOfPlayer(playerIndex) ?? keyboardId)
    : (ownId ?? keyboardId);
  // The device that opened the menu wins over the assigned one, so the player remaps what is in
  // their hands.
  const controllerId = menuOwner?.controllerId ?? selectedId;
  const override = findTemporaryCoreMapping(overrides, playerIndex, controllerId);
  const options = createControllerAssignmentOptions(connectedControllers);
  // A device missing from the options has no label, and its raw id is shown instead.
  const label = options.find(({ value }) => value === controllerId)?.label;
  const controllerLabel =
    controllerId === "keyboard" ? "Keyboard" : (label ?? controllerId ?? "No controller assigned");

  return (
    <div className={styles.card}>
      <div className={styles.playerHeader}>
        <span className={styles.rowText}>
          <strong>Temporary mapping</strong>
          <span>{`Player ${playerIndex + 1} · ${controllerLabel}`}</span>
        </span>
        <Button
          size="md"
          active={Boolean(override)}
          disabled={!controllerId}
          onClick={() => setIsMapping(true)}
        >
          Map for this game
        </Button>
      </div>
      <div className={styles.playerHeader}>
        <span className={styles.description}>
          Applies only while this game is running. Saved controller profiles are untouched.
        </span>
        <Button
          size="md"
          disabled={!controllerId || !override}
          onClick={() =>
            controllerId &&
            temporaryCoreMappings.resetTemporaryCoreMappingOverride(playerIndex, controllerId)
          }
        >
          Reset temporary
        </Button>
      </div>
      {isMapping && controllerId && (
        <TemporaryMapper
          controllerId={controllerId}
          controllerLabel={controllerLabel}
          playerIndex={playerIndex}
          session={session}
          onClose={() => setIsMapping(false)}
        />
      )}
    </div>
  );
}

interface TemporaryMapperProps {
  controllerId: ControllerDeviceId;
  controllerLabel: string;
  onClose(): void;
  playerIndex: number;
  session: RunnerActiveSession;
}

function TemporaryMapper({
  controllerId,
  controllerLabel,
  onClose,
  playerIndex,
  session: { coreId, platformId, sessionId },
}: TemporaryMapperProps) {
  const { controllers, temporaryCoreMappings } = useApplication();
  const stored = useStore(controllers.store, ({ controllerSettings }) => controllerSettings);
  const override = useStore(temporaryCoreMappings.store, ({ overrides }) =>
    findTemporaryCoreMapping(overrides, playerIndex, controllerId),
  );
  // Until the settings are loaded a fallback snapshot stands in, so a profile can be resolved from
  // the first render.
  const settings = stored ?? createFallbackControllerSettingsSnapshot();
  const saved = resolveCoreInputMappingProfileForController(settings, platformId, controllerId);
  // An override replaces the saved bindings as a whole; the two aren't merged. The first capture
  // therefore starts from the saved set, and the second from the override that the first one left,
  // which keeps both changes.
  const mapping = {
    bindings: override?.bindings ?? saved.bindings,
    controllerId,
    coreId,
    playerIndex,
    sessionId,
    systemId: platformId,
  };
  return (
    <ControllerMappingCaptureOverlay
      title={`Player ${playerIndex + 1} · ${controllerLabel} · ${saved.title}`}
      targets={createSystemMappingTargets(mapping)}
      controllerId={controllerId === "keyboard" ? undefined : controllerId}
      onCaptureInput={(systemControlId, input) => {
        // Translates the raw input into a control id using the settings of the device that sent
        // it. Without a match nothing is stored, and the overlay is told so by false.
        const controlId = resolveControllerControlId(settings, input.controllerId, input.source);
        if (!controlId) return false;
        // The stored override comes back through the selector above, so the next render builds its
        // targets from the new bindings.
        temporaryCoreMappings.applyTemporaryCoreMappingOverride(
          bindSystemControl(mapping, systemControlId, controlId),
        );
        return true;
      }}
      onClose={onClose}
    />
  );
}
