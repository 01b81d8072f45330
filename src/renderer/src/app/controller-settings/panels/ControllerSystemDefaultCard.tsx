/*
 * Shows one system's default mapping in a select and lists its custom mappings below. Mappings,
 * the chosen default and the controller assignments are separate lists in the settings, joined
 * here by system id and mapping id. Assignments supply the controller names used to label custom
 * mappings. Customize and Remap open the mapper overlay, while choosing a default or deleting a
 * mapping updates the settings directly.
 */
import {
  type ControllerSystemMappingAssignment,
  type CoreInputMappingProfile,
  findUniqueControllerDeviceIdMatch,
  resolveStableControllerDeviceId,
} from "@retrovane/shared/input";
import { coreNames, type PlatformDescriptor } from "@retrovane/shared/platform";
import { Button, Select } from "../../../ui-kit/index.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import type { ConnectedInput } from "../connected-inputs.ts";
import { deleteControllerMapping, saveDefaultMapping } from "../console-mappings.ts";
import styles from "../controller-settings.module.css";
import { useOverlay } from "../overlay.ts";
import { ControllerSystemMapper } from "../overlays/ControllerSystemMapper.tsx";
import { useConnectedInputs, useControllerSettings } from "../useControllerSettings.ts";

/** What a console's buttons are on a pad: for all pads, and for those that have their own way. */
export function ControllerSystemDefaultCard({ platform }: { platform: PlatformDescriptor }) {
  const { controllerSettings } = useApplication();
  const overlay = useOverlay();
  const inputs = useConnectedInputs();
  const settings = useControllerSettings();
  // Spread into the mapper for both Customize and Remap, so the two always open for the same
  // system.
  const system = { systemId: platform.id, systemLabel: platform.displayName };

  const mappings = settings.coreMappingProfiles.filter(({ systemId }) => systemId === platform.id);
  // Undefined when no default has been stored for this system.
  const chosenId = settings.systemMappingDefaults.find(
    ({ systemId }) => systemId === platform.id,
  )?.mappingProfileId;
  // Falls back to the first mapping when no default is stored or the stored id matches none of
  // this system's mappings. The fallback is display only and is not saved. With no mappings at all
  // the result is undefined, which leaves the select disabled and without a value.
  const shown = mappings.find(({ id }) => id === chosenId) ?? mappings[0];
  // Requires both the mapping id and the system id to match, so an assignment made for another
  // system is not counted. The first result also supplies the controller id for Remap, which is
  // undefined when the list is empty.
  const listAssignments = ({ id }: CoreInputMappingProfile) =>
    settings.controllerSystemMappingAssignments.filter(
      ({ mappingProfileId, systemId }) => mappingProfileId === id && systemId === platform.id,
    );
  const listNames = (mapping: CoreInputMappingProfile) =>
    listAssignments(mapping).map((assignment) => findControllerName(assignment, inputs));
  // Built-in mappings keep their own title. A custom one takes the name of its first assigned
  // controller and uses its title only when no controller is assigned. A mapping assigned to "Pad
  // A" and "Pad B" is therefore labelled "Pad A", while its row text names both.
  const createLabel = (mapping: CoreInputMappingProfile) =>
    mapping.builtIn ? mapping.title : (listNames(mapping)[0] ?? mapping.title);

  return (
    <li className={styles.system}>
      <div className={styles.cardHeader}>
        <div className={styles.lines}>
          <small>{coreNames[platform.defaultCoreId]}</small>
          <h4>{platform.displayName}</h4>
        </div>
        <Select
          aria-label={`${platform.displayName} default mapping`}
          size="md"
          width={280}
          placeholder="Choose mapping"
          disabled={mappings.length === 0}
          options={mappings.map((mapping) => ({ label: createLabel(mapping), value: mapping.id }))}
          value={shown?.id}
          onChange={(mappingId) =>
            controllerSettings.change((stored) =>
              saveDefaultMapping(stored, platform.id, mappingId),
            )
          }
        />
        <Button
          size="md"
          aria-label={`Customize ${platform.displayName}`}
          onClick={() => overlay.open(<ControllerSystemMapper {...system} />)}
        >
          Customize
        </Button>
      </div>
      {mappings
        .filter(({ builtIn }) => !builtIn)
        .map((mapping) => {
          const label = createLabel(mapping);
          // An empty list means no controller picks this mapping up automatically, so the row
          // shows the remap hint in place of the names.
          const names = listNames(mapping);
          return (
            <div key={mapping.id} className={styles.customMapping}>
              <div className={styles.lines}>
                <small>Custom mapping</small>
                <h4>{label}</h4>
                <p>
                  {names.length > 0
                    ? `Auto for ${names.join(", ")}`
                    : "Remap with a controller to auto-use it"}
                </p>
              </div>
              <Button
                aria-label={`Remap ${label}`}
                onClick={() =>
                  overlay.open(
                    <ControllerSystemMapper
                      {...system}
                      controllerId={listAssignments(mapping)[0]?.controllerId}
                      mapping={mapping}
                    />,
                  )
                }
              >
                Remap
              </Button>
              <Button
                aria-label={`Delete ${label}`}
                className={styles.danger}
                onClick={() =>
                  controllerSettings.change((stored) => deleteControllerMapping(stored, mapping))
                }
              >
                Delete
              </Button>
            </div>
          );
        })}
    </li>
  );
}

function findControllerName(
  { controllerId }: ControllerSystemMappingAssignment,
  inputs: readonly ConnectedInput[],
): string {
  // Compares through the shared device id matcher and not with plain equality. A controller
  // without a match among the inputs still needs a name, so the device id derived from the stored
  // one is shown in place of a label.
  const input = findUniqueControllerDeviceIdMatch(controllerId, inputs, ({ id }) => id);
  return input?.label ?? resolveStableControllerDeviceId(controllerId);
}
