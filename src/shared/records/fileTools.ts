/** Results that the agent gets from the tools for the user's files. */

/** Version of a file that doesn't exist. */
export const NO_FILE = 'none';

export interface PatchResult {
  /** A failed patch changes no file. */
  readonly status: 'completed' | 'failed';
  /** One line that says what was done, or why the patch failed. */
  readonly output: string;
  /** Version of the file after the change, as in `TextWindow`. */
  readonly version?: string;
  /** Path of the copy of the former file, which is kept for 30 days. */
  readonly former?: string;
}

export interface SavedTable {
  readonly path: string;
  readonly rows: number;
  /** Version of the file, with which the table can be replaced. */
  readonly version: string;
  /** Path of the copy of the replaced table. */
  readonly former?: string;
}

export interface FolderList {
  readonly entries: readonly {
    readonly path: string;
    readonly kind: 'file' | 'folder';
    readonly size: number;
    readonly ext: string;
    /** When a file was last changed, as an ISO date. */
    readonly modified?: string;
  }[];
  readonly truncated: boolean;
  /** Tells the agent how to find what is missing from a truncated list. */
  readonly note?: string;
  /** Folders whose contents are missing, because the system doesn't allow to read them. */
  readonly folders_unreadable?: readonly string[];
}

export interface TextWindow {
  readonly content: string;
  readonly total_lines: number;
  /** Whether the file continues after this window. */
  readonly truncated: boolean;
  /**
   * Changes whenever the file is written. A patch with this version is refused if the file has changed since.
   */
  readonly version: string;
  readonly note?: string;
}

export interface FoundLines {
  readonly matches: readonly { readonly path: string; readonly line: number; readonly text: string }[];
  readonly truncated: boolean;
  /** Tells the agent that the search ended before all files were searched. */
  readonly note?: string;
  readonly files_scanned: number;
  /** Number of files that can't be searched, such as PDF and Office documents. */
  readonly files_left_out: number;
  /** Number of files that were skipped because reading them would download them from the cloud. */
  readonly files_in_cloud?: number;
  /** Folders that weren't searched, because the system doesn't allow to read them. */
  readonly folders_unreadable?: readonly string[];
  /** Text files that weren't searched because of their size. The last entry may say how many more there are. */
  readonly files_too_large?: readonly string[];
  /** Set if the pattern isn't a valid expression, so that its text was searched. */
  readonly searched_as_plain_text?: true;
}

export interface ImageSize {
  readonly width: number;
  readonly height: number;
}

export interface ShownImage {
  readonly format: 'png' | 'jpeg';
  readonly original: ImageSize;
  readonly shown: ImageSize;
  /** Shown size divided by the original size; at most 1. */
  readonly scale: number;
}
