import type { MessageAttachment } from '../../../../shared/protocol/frames';
import { countLabel, extensionOf, formatBytes, middleEllipsis } from '../../../kit/text/text';
import type { ComposerAttachment } from '../../client/sessionTypes';

/**
 * The fields of an attachment that the composer and a sent message have in common, and those that only the
 * composer has.
 */
export type ShownAttachment = Pick<
  MessageAttachment,
  'name' | 'local_path' | 'kind' | 'size' | 'elements' | 'excerpt'
> &
  Partial<Pick<MessageAttachment, 'entries'>> &
  Partial<Pick<ComposerAttachment, 'ext' | 'status' | 'error' | 'preview'>>;

const joined = (parts: readonly (string | null | undefined)[], by = ' · ') => parts.filter(Boolean).join(by);
const onOneLine = (text: string) => text.replace(/\s+/g, ' ').trim();

export function attachmentTitle({ name, elements, excerpt }: ShownAttachment): string {
  if (excerpt) {
    const text = onOneLine(excerpt.text);
    return `“${text.length > 44 ? `${text.slice(0, 43)}…` : text}”`;
  }
  if (elements) return elements.note || countLabel(elements.items.length, 'element');
  return middleEllipsis(name, 30);
}

/** Returns the status of an attachment, or a description if it is ready. */
export function attachmentSubtitle(attachment: ShownAttachment): string {
  const { name, local_path, kind, size, ext, entries, elements, excerpt, status, error } = attachment;
  if (status === 'error') return error || 'Failed';
  if (status === 'uploading') return kind === 'folder' ? 'Indexing…' : 'Uploading…';
  if (excerpt) return joined([excerpt.source_name || name, excerpt.locator]);
  if (elements) {
    const model = elements.model_name || middleEllipsis(local_path, 24);
    return joined([model, elements.view === 'plan' ? 'Plan' : '3D']);
  }
  if (kind === 'folder') {
    // The list also contains the folder itself.
    return entries ? countLabel(entries.filter(({ path }) => path !== local_path).length, 'item') : 'Folder';
  }
  return joined([(ext || extensionOf(name)).toUpperCase().slice(0, 5), formatBytes(size)]);
}

export function attachmentTooltip({ local_path, elements, excerpt, error }: ShownAttachment): string {
  if (error) return error;
  if (excerpt) return onOneLine(excerpt.text).slice(0, 400);
  if (elements) {
    return joined([elements.note, elements.items.map(({ id, name }) => name || id).join(', ')], '\n\n');
  }
  return local_path;
}
