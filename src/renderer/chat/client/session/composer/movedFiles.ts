import { baseName, movedPath } from '../../../../app/files/paths';
import { extensionOf } from '../../../../kit/text/text';
import type { ComposerAttachment } from '../../sessionTypes';
import { isFileAttachment } from './attachments';

/** Returns where a text mentions a file by its path, with or without quotes. */
export function findMention(
  text: string,
  path: string,
): { readonly from: number; readonly to: number } | null {
  if (!path) return null;
  for (const written of [`"${path}"`, path]) {
    for (let from = text.indexOf(written); from >= 0; from = text.indexOf(written, from + 1)) {
      const to = from + written.length;
      // The path of a DOCX file begins with the one of a DOC file.
      if (!/^[\p{L}\p{N}]/u.test(text.slice(to, to + 2))) return { from, to };
    }
  }
  return null;
}

/** Returns how the text of a message mentions a file. */
export const mentionOf = (path: string): string => (/\s/.test(path) ? `"${path}"` : path);

interface TextWithFiles {
  readonly text: string;
  readonly attachments: readonly ComposerAttachment[];
}

/**
 * Returns an unsent message with the new paths of its files after a file or folder was moved, or null if it
 * has none of these files.
 */
export function withMovedFiles(message: TextWithFiles, from: string, to: string): TextWithFiles | null {
  let { text } = message;
  const attachments = message.attachments.map((attachment) => {
    const path = movedPath(attachment.local_path, from, to);
    if (path === attachment.local_path) return attachment;
    const mention = isFileAttachment(attachment) ? findMention(text, attachment.local_path) : null;
    if (mention) text = text.slice(0, mention.from) + mentionOf(path) + text.slice(mention.to);
    return moved(attachment, path);
  });
  const isChanged = attachments.some((attachment, index) => attachment !== message.attachments[index]);
  return isChanged ? { text, attachments } : null;
}

function moved(attachment: ComposerAttachment, path: string): ComposerAttachment {
  const { name, local_path, kind, status, elements } = attachment;
  return {
    ...attachment,
    local_path: path,
    name: name === baseName(local_path) ? baseName(path) : name,
    ext: kind === 'folder' ? attachment.ext : extensionOf(path),
    // The list of a folder's content has the old paths.
    status: kind === 'folder' ? 'pending' : status,
    ...(elements && {
      elements: { ...elements, model_path: movedPath(elements.model_path, local_path, path) },
    }),
  };
}
