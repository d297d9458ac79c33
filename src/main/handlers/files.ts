import type { Core } from '../core';
import type { HandlerGroup } from './handler';

export function fileHandlers(core: Core) {
  return {
    FS_STAT: (_caller, path) => core.services.statPath(path),
    FS_READ_IMAGE_DATA_URL: (_caller, path, maxBytes) => core.services.readImageDataUrl(path, maxBytes),
    FS_READ_FILE_BUFFER: (_caller, path) => core.services.readFileBuffer(path),
    FS_READ_URL_BUFFER: (_caller, url, readId) => core.services.readUrlToBuffer(url, readId),
    FS_CANCEL_URL_READ: (_caller, readId) => core.services.cancelUrlRead(readId),
    FS_SAVE_PASTED_IMAGE: (_caller, bytes, type) => core.services.savePastedImage(bytes, type),
  } satisfies HandlerGroup;
}
