import type { MessageAttachment } from '../../../../shared/protocol/frames';
import { showInFolder } from '../../../app/files/showInFolder';
import { AppInfoStore } from '../../../app/info/AppInfoStore';
import { openFileTab, openModelSelection } from '../../../app/tabs/documents';
import { openCopy } from './openCopy';

type OpenableAttachment = Pick<
  MessageAttachment,
  'kind' | 'name' | 'local_path' | 'elements' | 'excerpt' | 'machine_id'
>;

/** Shows a folder in the file manager, elements in their model, and anything else in a tab. */
export function openAttachment(attachment: OpenableAttachment): void {
  const { kind, name, local_path, elements, excerpt, machine_id } = attachment;
  const isFromHere = !machine_id || machine_id === AppInfoStore.getState().info?.machine_id;
  if (!isFromHere) void openCopy(local_path, () => openAttachment({ ...attachment, machine_id: undefined }));
  else if (kind === 'folder') showInFolder(local_path);
  else if (elements) openModelSelection(local_path, elements);
  else openFileTab(local_path, { title: excerpt?.source_name ?? name });
}
