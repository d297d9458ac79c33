import type { ByteTicket } from '../pageWire';
import type {
  CreateProjectFolderOptions,
  CreateProjectFolderResult,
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
  FileStat,
  OpenDialogOptions,
  PickedFile,
  TemplateFiles,
  TemplateFillResult,
} from '../records/files';
import { of, push, request, send } from './table';

// biome-ignore format: each row stays on one line, so that the list reads as a table.
export const filesChannels = {
  DIALOG_OPEN: request('dolva:dialog:open', 'dialogs', 'open', of<(options: OpenDialogOptions) => readonly PickedFile[]>()),
  FS_STAT: request('dolva:fs:stat', 'fs', 'stat', of<(path: string) => FileStat>()),
  FS_READ_IMAGE_DATA_URL: request('dolva:fs:read-image-data-url', 'fs', 'readImageDataUrl', of<(path: string, maxBytes?: number) => string | null>()),
  FS_READ_FILE_BUFFER: request('dolva:fs:read-file-buffer', 'fs', 'readFileBuffer', of<(path: string) => Uint8Array>(), { bytes: 'answer' }),
  FS_FILE_TICKET: request('dolva:fs:file-ticket', 'fs', 'fileTicket', of<(path: string) => ByteTicket, (path: string) => Uint8Array>(), { bytes: 'ticket' }),
  FS_READ_REDUCED_IMAGE: request('dolva:fs:read-reduced-image', 'fs', 'readReducedImage', of<(path: string) => Uint8Array>(), { bytes: 'answer' }),
  FS_READ_IMAGE_WITHOUT_METADATA: request('dolva:fs:read-image-without-metadata', 'fs', 'readImageWithoutMetadata', of<(path: string) => Uint8Array>(), { bytes: 'answer' }),
  FS_READ_URL_BUFFER: request('dolva:fs:read-url-buffer', 'fs', 'readUrlBuffer', of<(url: string, readId: string) => Uint8Array>(), { bytes: 'answer' }),
  FS_CANCEL_URL_READ: send('dolva:fs:cancel-url-read', 'fs', 'cancelUrlRead', of<(readId: string) => void>()),
  FS_SAVE_PASTED_IMAGE: request('dolva:fs:save-pasted-image', 'fs', 'savePastedImage', of<(bytes: Uint8Array, type: string) => PickedFile | null>(), { bytes: 'arguments' }),
} as const;

// biome-ignore format: each row stays on one line, so that the list reads as a table.
export const explorerChannels = {
  EXPLORER_OPEN_ROOT: request('dolva:explorer:open-root', 'explorer', 'openRoot', of<(folder: string) => FileResult<ExplorerRootInfo>>()),
  EXPLORER_CLOSE_ROOT: request('dolva:explorer:close-root', 'explorer', 'closeRoot', of<() => void>()),
  EXPLORER_READ_DIR: request('dolva:explorer:read-dir', 'explorer', 'readDir', of<(folder: string) => FileResult<ExplorerListing>>()),
  EXPLORER_FOLLOW_FILES: send('dolva:explorer:follow-files', 'explorer', 'followFiles', of<(paths: readonly string[]) => void>()),
  EXPLORER_CREATE: request('dolva:explorer:create', 'explorer', 'create', of<(request: ExplorerCreateRequest) => FileResult<{ path: string }>>()),
  EXPLORER_RENAME: request('dolva:explorer:rename', 'explorer', 'rename', of<(request: ExplorerRenameRequest) => FileResult<{ path: string }>>()),
  EXPLORER_TRASH: request('dolva:explorer:trash', 'explorer', 'trash', of<(request: ExplorerTrashRequest) => FileResult<ExplorerTrashAnswer>>()),
  EXPLORER_IMPORT: request('dolva:explorer:import', 'explorer', 'importEntries', of<(request: ExplorerImportRequest) => FileResult<ExplorerImportAnswer>>()),
  EXPLORER_CHANGED: push('dolva:explorer:changed', 'explorer', 'onChanged', of<(change: ExplorerChange) => void>()),
} as const;

// biome-ignore format: each row stays on one line, so that the list reads as a table.
export const projectFoldersChannels = {
  DIALOG_CREATE_PROJECT_FOLDER: request('dolva:dialog:create-project-folder', 'dialogs', 'createProjectFolder', of<(options: CreateProjectFolderOptions) => CreateProjectFolderResult>()),
  PROJECT_TEMPLATE_FILL: request('dolva:project-template:fill', 'projectTemplates', 'fill', of<(request: TemplateFiles) => TemplateFillResult>(), { bytes: 'arguments' }),
} as const;
