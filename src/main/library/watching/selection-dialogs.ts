/*
 * Asks the user for paths through Electron's own dialogs. Both classes only describe their dialog
 * and leave it to choosePaths to show it and to turn a cancelled one into an empty list.
 */
import { DesktopArchiveReaderFactory } from "@retrovane/node-kit/archive/archive-reader-factory";
import { defaultPlatformDescriptors, type PlatformDescriptor } from "@retrovane/shared/platform";
import { BrowserWindow, dialog, type OpenDialogOptions } from "electron";

export class WatchFolderSelectionDialog {
  async choose(): Promise<string | undefined> {
    // An empty list leaves folderPath undefined, which is how the caller learns of a cancelled
    // dialog.
    const [folderPath] = await choosePaths({
      title: "Choose a Retrovane watch folder",
      properties: ["openDirectory", "createDirectory"],
    });
    return folderPath;
  }
}

export class ImportedSourceSelectionDialog {
  constructor(
    private readonly platforms: readonly PlatformDescriptor[] = defaultPlatformDescriptors,
  ) {}

  chooseMany(): Promise<string[]> {
    // A set, as several platforms may share an extension and the filter needs each only once.
    const extensions = new Set([
      ...this.platforms.flatMap((platform) => platform.fileExtensions),
      ...new DesktopArchiveReaderFactory().supportedArchiveExtensions,
    ]);
    return choosePaths({
      title: "Import ROM files or archives",
      properties: ["openFile", "multiSelections"],
      filters: [{ name: "Supported ROMs and archives", extensions: [...extensions] }],
    });
  }
}

/** Nothing when the user cancels. */
async function choosePaths(options: OpenDialogOptions): Promise<string[]> {
  // With a focused window the dialog is attached to it; without one, it opens on its own.
  const window = BrowserWindow.getFocusedWindow();
  const { canceled, filePaths } = window
    ? await dialog.showOpenDialog(window, options)
    : await dialog.showOpenDialog(options);
  return canceled ? [] : filePaths;
}
