import type { MessageAttachment } from '../../../../shared/protocol/frames';
import { openFileTab } from '../../../app/tabs/documents';

/** Shows a folder where it lies, and anything else as a document. */
export function openAttachment(
  attachment: Pick<MessageAttachment, 'kind' | 'name' | 'local_path' | 'excerpt'>,
): void {
  if (attachment.kind === 'folder') void dolva.app.showInFolder(attachment.local_path);
  else openFileTab(attachment.local_path, { title: attachment.excerpt?.source_name ?? attachment.name });
}
