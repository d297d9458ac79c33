/** A file or folder that the user chose, dropped or pasted. */
export interface PickedFile {
  readonly path: string;
  readonly name: string;
  readonly kind: 'file' | 'folder';
  /** Size in bytes; 0 for a folder. */
  readonly size: number;
  /** Extension in lower case without its dot; empty for a folder. */
  readonly ext: string;
  readonly mime: string | null;
}

export type FileStat =
  | {
      readonly exists: true;
      readonly kind: 'file' | 'folder';
      readonly size: number;
      readonly ext: string;
      readonly name: string;
      readonly mime: string | null;
      readonly mtimeMs: number;
      /** Whether the system must download the content before it can be read, for example from iCloud. */
      readonly isOnlyInCloud?: boolean;
    }
  | {
      readonly exists: false;
      readonly kind: null;
      readonly size: 0;
      readonly ext: '';
      readonly name: string;
      readonly mime: null;
      /** Whether the drive or server doesn't respond. The file may exist then. */
      readonly isOutOfReach?: true;
    };

export interface FileFailure {
  readonly ok: false;
  readonly code: string;
  readonly message: string;
}

/**
 * Result of a file service. Failures are returned as values, so that a page can show their message unchanged.
 */
export type FileResult<T> = ({ readonly ok: true } & T) | FileFailure;

export interface OpenDialogOptions {
  readonly mode?: 'files' | 'folders' | 'any';
  /** Whether several files can be chosen. Only `false` limits the choice to one. */
  readonly multi?: boolean;
  readonly createDirectory?: boolean;
  readonly title?: string;
  readonly defaultPath?: string;
  readonly filters?: readonly FileFilter[];
}

export interface FileFilter {
  readonly name: string;
  /** Extensions without dots; `*` matches every file. */
  readonly extensions: readonly string[];
}

export interface CreateProjectFolderOptions {
  readonly defaultName?: string;
  readonly template?: string;
}

export type CreateProjectFolderResult =
  | { readonly status: 'canceled' }
  | { readonly status: 'error'; readonly message: string }
  | { readonly status: 'exists'; readonly path: string }
  | {
      readonly status: 'created';
      readonly path: string;
      readonly name: string;
      readonly files: readonly string[];
      readonly templateError?: string;
    };

export interface TemplateFiles {
  readonly dir: string;
  readonly files: readonly { readonly name: string; readonly bytes: Uint8Array }[];
}

export interface TemplateFillResult {
  readonly written: readonly string[];
  readonly error?: string;
}

export interface ExplorerRootInfo {
  readonly root: string;
  readonly name: string;
  /** Real path, with its case folded if the file system ignores case. */
  readonly key: string;
}

export interface ExplorerEntry {
  readonly name: string;
  readonly path: string;
  readonly kind: 'file' | 'folder';
  readonly size: number;
  readonly mtimeMs: number;
  readonly ext: string;
  readonly symlink?: true;
}

export interface ExplorerListing {
  readonly entries: readonly ExplorerEntry[];
  readonly truncated: boolean;
}

export interface ExplorerCreateRequest {
  readonly parent: string;
  readonly name: string;
  readonly kind: 'file' | 'folder';
  readonly template?: string;
}

export interface ExplorerRenameRequest {
  readonly path: string;
  readonly newName: string;
}

export interface ExplorerTrashRequest {
  readonly paths: readonly string[];
}

export interface ExplorerImportRequest {
  readonly sources: readonly string[];
  readonly targetDir: string;
  readonly mode: 'copy' | 'move';
}

export interface ItemFailure {
  readonly path: string;
  readonly code: string;
  readonly message: string;
}

export interface ExplorerTrashAnswer {
  readonly trashed: readonly string[];
  readonly failed: readonly ItemFailure[];
}

export interface ExplorerImportAnswer {
  readonly imported: readonly { readonly from: string; readonly to: string }[];
  readonly failed: readonly ItemFailure[];
}

export interface ExplorerChange {
  readonly root: string;
  readonly dirs: readonly string[];
  readonly files: readonly string[];
  /** Whether there were too many changes to list. Every file may then be different. */
  readonly overflow: boolean;
  readonly rootMissing?: true;
}
