import { isRecord } from '../../../../shared/isRecord';
import type { AttachmentKind } from '../../../../shared/protocol/frames';
import { fieldsOf, itemsOf } from '../../../../shared/read';
import { isFileAttachment } from '../session/composer/attachments';
import { NO_TOOLS } from '../session/sessionRecords';
import type { ComposerAttachment, ComposerContent, QueuedMessage } from '../sessionTypes';

const KINDS: readonly unknown[] = [
  'file',
  'folder',
  'image',
  'elements',
  'excerpt',
] satisfies AttachmentKind[];

export function storedContent({ draft, attachments, commands, tools }: ComposerContent): ComposerContent {
  return { draft, commands, tools, attachments: attachments.map(storedAttachment) };
}

export function storedQueued({ sent: _, ...message }: QueuedMessage): QueuedMessage {
  return { ...message, attachments: message.attachments.map(storedAttachment) };
}

/**
 * Returns an attachment as it is stored. Files are prepared again later, because they may have changed and
 * the service may have deleted its copy.
 */
function storedAttachment(attachment: ComposerAttachment): ComposerAttachment {
  const { preview: _, error: __, file_id: ___, entries: ____, ...kept } = attachment;
  return isFileAttachment(kept) ? { ...kept, status: 'pending' } : kept;
}

export function readContent(stored: unknown): ComposerContent {
  const { draft, attachments, commands, tools } = fieldsOf(stored);
  return {
    draft: typeof draft === 'string' ? draft : '',
    attachments: itemsOf(attachments).flatMap((attachment) => readAttachment(attachment) ?? []),
    commands: itemsOf(commands).filter((id) => typeof id === 'string'),
    tools: {
      ...NO_TOOLS,
      ...Object.fromEntries(Object.keys(NO_TOOLS).map((id) => [id, fieldsOf(tools)[id] === true])),
    },
  };
}

/** Returns all unsent messages of a chat as one. */
export function readAllUnsent(stored: unknown): ComposerContent {
  const content = readContent(stored);
  const waiting = itemsOf(fieldsOf(stored).queue).flatMap((entry) => readQueued(entry) ?? []);
  const texts = [...waiting.map(({ message }) => message), content.draft];
  return {
    ...content,
    draft: texts.filter((text) => text.trim()).join('\n\n'),
    attachments: [...waiting.flatMap(({ attachments }) => attachments), ...content.attachments],
  };
}

export function readQueued(stored: unknown): QueuedMessage | null {
  const { id, message, steer, isHeld, lastRunId } = fieldsOf(stored);
  if (typeof id !== 'string' || typeof message !== 'string') return null;
  const { draft: _, ...content } = readContent(stored);
  return {
    id,
    message,
    ...content,
    ...(steer === true && { steer }),
    ...(isHeld === true && { isHeld }),
    ...(typeof lastRunId === 'string' && { lastRunId }),
  };
}

function readAttachment(stored: unknown): ComposerAttachment | null {
  const { id, name, local_path, kind, size, mime, ext, elements, excerpt } = fieldsOf(stored);
  const isWhole =
    typeof id === 'string' &&
    typeof name === 'string' &&
    typeof local_path === 'string' &&
    typeof ext === 'string' &&
    KINDS.includes(kind) &&
    (kind !== 'elements' || (isRecord(elements) && Array.isArray(elements.items))) &&
    (kind !== 'excerpt' || (isRecord(excerpt) && typeof excerpt.text === 'string'));
  if (!isWhole) return null;
  const attachment = {
    id,
    name,
    local_path,
    ext,
    kind,
    size: typeof size === 'number' ? size : null,
    mime: typeof mime === 'string' ? mime : null,
    ...(kind === 'elements' && { elements }),
    ...(kind === 'excerpt' && { excerpt }),
    // `elements` and `excerpt` were written by this app and are only passed on, so their fields are not
    // checked.
  } as Omit<ComposerAttachment, 'status'>;
  return { ...attachment, status: isFileAttachment(attachment) ? 'pending' : 'ready' };
}
