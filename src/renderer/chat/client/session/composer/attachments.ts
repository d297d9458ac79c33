import type {
  AttachmentKind,
  ElementsAttachment,
  ExcerptAttachment,
  MessageAttachment,
} from '../../../../../shared/protocol/frames';
import type { PickedFile } from '../../../../../shared/records/files';
import { countLabel, extensionOf } from '../../../../kit/text/text';
import type { ComposerAttachment } from '../../sessionTypes';
import { isImageExtension } from './previews';

const ELEMENTS_LIMIT = 200;
export const EXCERPT_MAX_CHARS = 20_000;

type Attachments = readonly ComposerAttachment[];

/** Whether an attachment is a file or folder on disk, which a text can mention by its path. */
export function isFileAttachment({ kind }: { readonly kind: AttachmentKind }): boolean {
  return kind === 'file' || kind === 'folder' || kind === 'image';
}

/** Returns attachments for the files that are not attached yet, without duplicates. */
export function newFileAttachments(attachments: Attachments, files: readonly PickedFile[]): Attachments {
  const known = new Set(attachments.filter(isFileAttachment).map(({ local_path }) => local_path));
  return files
    .filter(({ path }) => !known.has(path) && known.add(path))
    .map(({ path, name, kind, size, ext, mime }) => ({
      id: crypto.randomUUID(),
      name,
      local_path: path,
      kind: kind === 'folder' ? 'folder' : isImageExtension(ext) ? 'image' : 'file',
      size: kind === 'folder' ? null : size,
      mime,
      ext,
      status: 'pending',
    }));
}

/** Returns the file of an attachment as it was picked. */
export function pickedFileOf({ local_path, name, kind, size, ext, mime }: ComposerAttachment): PickedFile {
  return { path: local_path, name, kind: kind === 'folder' ? 'folder' : 'file', size: size ?? 0, ext, mime };
}

/**
 * Adds model elements to the attachment of the same model. Elements with a note keep an attachment of their
 * own.
 */
export function withElements(attachments: Attachments, elements: ElementsAttachment): Attachments {
  const old = attachments.find(
    ({ elements: held }) => held?.model_path === elements.model_path && held.note === undefined,
  );
  const joined = elements.note === undefined ? old : undefined;
  const held = joined?.elements?.items ?? [];
  const known = new Set(held.map(({ id }) => id));
  const items = [...held, ...elements.items.filter(({ id }) => !known.has(id))].slice(0, ELEMENTS_LIMIT);
  const next: ComposerAttachment = {
    id: joined?.id ?? crypto.randomUUID(),
    name: `${countLabel(items.length, 'element')} · ${elements.model_name}`,
    ...fileFields(elements.model_path),
    kind: 'elements',
    elements: { ...elements, items },
  };
  return joined
    ? attachments.map((attachment) => (attachment === joined ? next : attachment))
    : [...attachments, next];
}

/** Adds an excerpt. Returns null if it is blank or already attached. */
export function withExcerpt(
  attachments: Attachments,
  path: string,
  excerpt: ExcerptAttachment,
): Attachments | null {
  const { source_name, locator } = excerpt;
  const text =
    excerpt.text.length > EXCERPT_MAX_CHARS
      ? `${excerpt.text.slice(0, EXCERPT_MAX_CHARS - 1)}…`
      : excerpt.text;
  const isSame = ({ local_path, excerpt: held }: ComposerAttachment) =>
    local_path === path && held?.locator === locator && held.text === text;
  if (!text.trim() || attachments.some(isSame)) return null;
  const next: ComposerAttachment = {
    id: crypto.randomUUID(),
    name: locator ? `${source_name} · ${locator}` : source_name,
    ...fileFields(path),
    kind: 'excerpt',
    excerpt: { ...excerpt, text },
  };
  return [...attachments, next];
}

function fileFields(path: string) {
  return { local_path: path, size: null, mime: null, ext: extensionOf(path), status: 'ready' } as const;
}

export function toWireAttachment(attachment: ComposerAttachment): MessageAttachment {
  const { name, local_path, kind, file_id = null, mime, size, entries = [], elements, excerpt } = attachment;
  return {
    name,
    local_path,
    kind,
    file_id,
    mime,
    size,
    entries: kind === 'folder' ? entries : null,
    ...(elements && { elements }),
    ...(excerpt && { excerpt }),
  };
}
