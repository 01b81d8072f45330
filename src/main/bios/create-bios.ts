/*
 * Builds the BIOS services and wires them to one another. The requirements are first narrowed to
 * the platforms that this process can run, and the same narrowed list goes to the launch check and
 * to the manager, so neither knows a console that the other lacks.
 */
import {
  defaultDesktopBiosRequirements,
  filterDesktopBiosRequirementsForPlatforms,
} from "@retrovane/shared/bios";
import {
  defaultPlatformDescriptors,
  resolveDesktopPlatformDescriptorsForRuntime,
} from "@retrovane/shared/platform";
import type { DesktopManagedLibraryPathResolver } from "../library/managed/managed-library-paths.ts";
import { DesktopBiosImportService } from "./bios-import.ts";
import { DesktopBiosLibraryRepository } from "./bios-library.ts";
import { DesktopBiosManagerService } from "./bios-manager.ts";
import { DesktopBiosLaunchPreflightService } from "./launch-preflight.ts";

/** The files that some consoles need and that the user supplies. */
export function createDesktopBios(paths: DesktopManagedLibraryPathResolver) {
  const requirements = filterDesktopBiosRequirementsForPlatforms(
    defaultDesktopBiosRequirements,
    resolveDesktopPlatformDescriptorsForRuntime(defaultPlatformDescriptors, process),
  );
  // Shared by both services: what the manager stores or chooses is what the next launch check
  // reads.
  const library = new DesktopBiosLibraryRepository(paths);
  return {
    desktopBiosLaunchPreflightService: new DesktopBiosLaunchPreflightService(requirements, library),
    desktopBiosManagerService: new DesktopBiosManagerService(
      requirements,
      library,
      new DesktopBiosImportService(paths),
    ),
  };
}
