import type { ComposerAttachment } from '../../sessionTypes';
import type { ChatClient } from '../ChatClient';
import { fileBlob, mimeForExtension } from './previews';

const FOLDER_ENTRY_LIMIT = 2_000;

interface Prepared {
  readonly attachments: readonly ComposerAttachment[];
  /** User-facing message about the first attachment that failed, or null. */
  readonly failure: string | null;
}

/**
 * Lists the content of folders and uploads images, all at the same time. Attachments that are ready stay so,
 * and are not prepared again after a failure.
 */
export async function prepareAttachments(
  client: ChatClient,
  chatId: string,
  attachments: readonly ComposerAttachment[],
): Promise<Prepared> {
  const show = (next: ComposerAttachment) => {
    client.change(chatId, (session) => ({
      attachments: session.attachments.map((shown) =>
        // The preview may have loaded meanwhile.
        shown.id === next.id ? { ...next, preview: shown.preview } : shown,
      ),
    }));
    return next;
  };
  const prepared = await Promise.all(
    attachments.map(async (attachment) => {
      const { error: _, ...plain } = attachment;
      const { kind, status } = attachment;
      // A file is only named in the message, so it must still exist whenever the message is sent.
      if (status === 'ready' && kind !== 'file') return attachment;
      if (kind === 'folder' || kind === 'image') show({ ...plain, status: 'uploading' });
      try {
        if (kind === 'file' || kind === 'folder') await requireItem(attachment);
        const content =
          kind === 'folder'
            ? await listed(attachment)
            : kind === 'image'
              ? await uploaded(client, chatId, attachment)
              : {};
        return show({ ...plain, ...content, status: 'ready' });
      } catch (error) {
        return show({ ...plain, status: 'error', error: client.environment.wordingOf(error) });
      }
    }),
  );
  return { attachments: prepared, failure: prepared.find(({ error }) => error)?.error ?? null };
}

async function requireItem({ local_path, name }: ComposerAttachment): Promise<void> {
  const { exists } = await dolva.fs.stat(local_path);
  if (!exists) throw new Error(`“${name}” can’t be found. It may have been moved or deleted.`);
}

async function listed({ local_path }: ComposerAttachment): Promise<Partial<ComposerAttachment>> {
  const sources = [{ path: local_path, kind: 'folder' }];
  const { entries } = await dolva.projects.index({ sources, max_entries: FOLDER_ENTRY_LIMIT });
  return { entries };
}

async function uploaded(
  client: ChatClient,
  chatId: string,
  { local_path, name, mime, ext }: ComposerAttachment,
): Promise<Partial<ComposerAttachment>> {
  // The service may be on another computer.
  const bytes = await dolva.fs.readImageWithoutMetadata(local_path);
  const file = fileBlob(bytes, mime ?? mimeForExtension(ext));
  const answer = await client.environment.service.uploads.upload(
    file,
    name,
    client.session(chatId)?.projectId,
  );
  return { file_id: answer.file_id, size: answer.size, mime: answer.mime };
}
