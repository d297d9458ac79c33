import { toast } from 'sonner';
import type { MessageAttachment } from '../../../../shared/protocol/frames';
import { kindOnDisk } from '../../../app/files/kindOnDisk';
import { showInFolder } from '../../../app/files/showInFolder';
import { AppInfoStore } from '../../../app/info/AppInfoStore';
import { openFileTab, openModelSelection } from '../../../app/tabs/documents';
import { resolveReference } from '../../../app/tabs/fileSearch';

type OpenableAttachment = Pick<
  MessageAttachment,
  'kind' | 'name' | 'local_path' | 'elements' | 'excerpt' | 'machine_id'
>;

/** Shows a folder in the file manager, elements in their model, and anything else in a tab. */
export function openAttachment(attachment: OpenableAttachment): void {
  const { kind, name, local_path, elements, excerpt, machine_id } = attachment;
  const isFromHere = !machine_id || machine_id === AppInfoStore.getState().info?.machine_id;
  if (!isFromHere) void openCopy(attachment);
  else if (kind === 'folder') showInFolder(local_path);
  else if (elements) openModelSelection(local_path, elements);
  else openFileTab(local_path, { title: excerpt?.source_name ?? name });
}

/** Opens the copy of an attachment from another computer, if there is one in the project's folder here. */
async function openCopy({ machine_id: _, ...attachment }: OpenableAttachment): Promise<void> {
  const { path } = await resolveReference(attachment.local_path);
  if ((await kindOnDisk(path)) !== null) openAttachment(attachment);
  else toast.message(`“${attachment.name}” is on another computer.`);
}
