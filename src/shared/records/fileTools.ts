/** What the agent is answered by the tools that work on the user's files. */

export interface PatchResult {
  /** A patch that fails changes nothing. */
  readonly status: 'completed' | 'failed';
  /** One line: what was done, or why not. */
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
  /** There is more behind it. */
  readonly truncated: boolean;
  readonly note?: string;
}

export interface FoundLines {
  readonly matches: readonly { readonly path: string; readonly line: number; readonly text: string }[];
  readonly truncated: boolean;
  readonly files_scanned: number;
  /** Number of files that can't be searched, such as PDF and Office documents. */
  readonly files_left_out: number;
  /** Number of files that were not searched since reading them would download them. */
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
  /** At most 1. */
  readonly scale: number;
}
