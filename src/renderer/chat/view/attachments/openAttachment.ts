import type { MessageAttachment } from '../../../../shared/protocol/frames';
import { isInsidePath, joinPath, relativePath } from '../../../app/files/paths';
import { showInFolder } from '../../../app/files/showInFolder';
import { FolderStore } from '../../../app/folders/FolderStore';
import { AppInfoStore } from '../../../app/info/AppInfoStore';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { openFileTab, openModelSelection } from '../../../app/tabs/documents';
import { reportElsewhere } from './openCopy';

type OpenableAttachment = Pick<
  MessageAttachment,
  'kind' | 'name' | 'local_path' | 'size' | 'elements' | 'excerpt' | 'machine_id'
>;

/** Shows a folder in the file manager, elements in their model, and anything else in a tab. */
export function openAttachment(attachment: OpenableAttachment): void {
  const { kind, name, local_path, elements, excerpt, machine_id } = attachment;
  const isFromHere = !machine_id || machine_id === AppInfoStore.getState().info?.machine_id;
  if (!isFromHere) void openSameFile(attachment, machine_id);
  else if (kind === 'folder') showInFolder(local_path);
  else if (elements) openModelSelection(local_path, elements);
  else openFileTab(local_path, { title: excerpt?.source_name ?? name });
}

/**
 * Opens the same file on this computer. Searching for its name could find another file, because the attachment may
 * come from outside the project.
 */
async function openSameFile(attachment: OpenableAttachment, machineId: string): Promise<void> {
  const { local_path, size } = attachment;
  const { details, selectedProjectId } = ProjectsStore.getState();
  const theirs = details[selectedProjectId ?? '']?.sources.find(
    ({ machine_id, path }) => machine_id === machineId && isInsidePath(path, local_path),
  );
  const { folder } = FolderStore.getState();
  const isMapped = theirs !== undefined && folder !== null;
  const copy = isMapped ? joinPath(folder.path, relativePath(theirs.path, local_path)) : local_path;
  const open = () => openAttachment({ ...attachment, local_path: copy, machine_id: undefined });
  const found = await dolva.fs.stat(copy).catch(() => null);
  if (!found?.exists) reportElsewhere(local_path);
  // Outside the project, a file with this path and size is taken for the same one, for example on a server.
  else if (isMapped || (found.kind === 'file' && found.size === size)) open();
  else reportElsewhere(local_path, open);
}
