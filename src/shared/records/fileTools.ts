/** Results that the agent gets from the tools for the user's files. */

export interface PatchResult {
  /** A failed patch changes no file. */
  readonly status: 'completed' | 'failed';
  /** One line that says what was done, or why the patch failed. */
  readonly output: string;
}

export interface FolderList {
  readonly entries: readonly {
    readonly path: string;
    readonly kind: 'file' | 'folder';
    readonly size: number;
    readonly ext: string;
  }[];
  readonly truncated: boolean;
}

export interface TextWindow {
  readonly content: string;
  readonly total_lines: number;
  /** Whether the file continues after this window. */
  readonly truncated: boolean;
  readonly note?: string;
}

export interface FoundLines {
  readonly matches: readonly { readonly path: string; readonly line: number; readonly text: string }[];
  readonly truncated: boolean;
  readonly files_scanned: number;
  /** Number of files that can't be searched, such as PDF and Office documents. */
  readonly files_left_out: number;
  /** Number of files that were skipped because reading them would download them from the cloud. */
  readonly files_in_cloud?: number;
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
