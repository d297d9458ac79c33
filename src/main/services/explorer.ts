import type {
  ExplorerChange,
  ExplorerCreateRequest,
  ExplorerImportAnswer,
  ExplorerImportRequest,
  ExplorerListing,
  ExplorerRenameRequest,
  ExplorerRootInfo,
  ExplorerTrashAnswer,
  ExplorerTrashRequest,
  FileResult,
} from '../../shared/records/files';
import type { ShellPage } from '../../shell/shell';

/** The one folder that a page may have open, and everything done inside it. The owner is the page's id. */
export interface ExplorerServices {
  openExplorerRoot(
    owner: number,
    folder: string,
    onChange: (change: ExplorerChange) => void,
  ): Promise<FileResult<ExplorerRootInfo>>;
  /** Closes the page's root when the page goes. */
  trackRootOwner(page: ShellPage): void;
  closeExplorerRoot(owner: number): void;
  readExplorerDir(owner: number, folder: string): Promise<FileResult<ExplorerListing>>;
  createExplorerEntry(owner: number, request: ExplorerCreateRequest): Promise<FileResult<{ path: string }>>;
  renameExplorerEntry(owner: number, request: ExplorerRenameRequest): Promise<FileResult<{ path: string }>>;
  trashExplorerEntries(
    owner: number,
    request: ExplorerTrashRequest,
  ): Promise<FileResult<ExplorerTrashAnswer>>;
  importExplorerEntries(
    owner: number,
    request: ExplorerImportRequest,
  ): Promise<FileResult<ExplorerImportAnswer>>;
}
