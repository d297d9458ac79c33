import { IMAGE_TYPES } from '../../../../../shared/imageTypes';
import type { ComposerAttachment } from '../../sessionTypes';
import type { ChatClient } from '../ChatClient';

const PREVIEW_MAX_BYTES = 15 * 1024 * 1024;

export function isImageExtension(ext: string): boolean {
  return IMAGE_TYPES.has(ext.toLowerCase());
}

export function mimeForExtension(ext: string): string {
  return IMAGE_TYPES.get(ext.toLowerCase()) ?? 'application/octet-stream';
}

/** Returns an object URL for the bytes of a file, or null if it is too large to show or can't be read. */
async function readFileAsBlobUrl(path: string, size: number | null, mime: string): Promise<string | null> {
  if ((size ?? 0) > PREVIEW_MAX_BYTES) return null;
  try {
    const bytes = await dolva.fs.readFileBuffer(path);
    if (bytes.byteLength > PREVIEW_MAX_BYTES) return null;
    return URL.createObjectURL(fileBlob(bytes, mime));
  } catch {
    return null;
  }
}

export function fileBlob(bytes: Uint8Array, type: string): Blob {
  // The core's responses are never in shared memory, which a blob would refuse.
  return new Blob([bytes as Uint8Array<ArrayBuffer>], { type });
}

/** Frees the memory behind an object URL. Other addresses hold none. */
export function revokePreview(address: string | undefined): void {
  if (address?.startsWith('blob:')) URL.revokeObjectURL(address);
}

export function releasePreviews(attachments: readonly ComposerAttachment[]): void {
  for (const { preview } of attachments) revokePreview(preview);
}

/** Loads previews for the images in the composer, one after another. */
export async function loadPreviews(
  client: ChatClient,
  chatId: string,
  attachments: readonly ComposerAttachment[],
): Promise<void> {
  const isThere = (id: string) =>
    client.session(chatId)?.attachments.some((attachment) => attachment.id === id && !attachment.preview);
  for (const { id, kind, local_path, size, mime, ext } of attachments) {
    if (kind !== 'image' || !isThere(id)) continue;
    const preview = await readFileAsBlobUrl(local_path, size, mime ?? mimeForExtension(ext));
    if (!preview) continue;
    if (!isThere(id)) {
      revokePreview(preview);
      continue;
    }
    client.change(chatId, (session) => ({
      attachments: session.attachments.map((attachment) =>
        attachment.id === id ? { ...attachment, preview } : attachment,
      ),
    }));
  }
}
