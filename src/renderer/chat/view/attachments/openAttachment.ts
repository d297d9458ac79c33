import type { MessageAttachment } from '../../../../shared/protocol/frames';
import { showInFolder } from '../../../app/files/showInFolder';
import { openFileTab, openModelSelection } from '../../../app/tabs/documents';

/** Shows a folder in the file manager, elements in their model, and anything else in a tab. */
export function openAttachment({
  kind,
  name,
  local_path,
  elements,
  excerpt,
}: Pick<MessageAttachment, 'kind' | 'name' | 'local_path' | 'elements' | 'excerpt'>): void {
  if (kind === 'folder') showInFolder(local_path);
  else if (elements) openModelSelection(local_path, elements);
  else openFileTab(local_path, { title: excerpt?.source_name ?? name });
}
