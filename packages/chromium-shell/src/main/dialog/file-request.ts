/** What each system's file dialog is told. */
export interface FileRequest {
  kind: "open" | "folder" | "save";
  title: string;
  folder: string;
  proposedName: string;
  allowsSeveral: boolean;
  filters: { name: string; extensions: string[] }[];
}

/** Gives no path when the user cancels. */
export type FileChooser = (request: FileRequest) => Promise<string[]>;
