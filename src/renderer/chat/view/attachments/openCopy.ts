import { toast } from 'sonner';
import { kindOnDisk } from '../../../app/files/kindOnDisk';
import { isInsidePath } from '../../../app/files/paths';
import { FolderStore } from '../../../app/folders/FolderStore';
import { resolveReference } from '../../../app/tabs/fileSearch';
import { toastButton } from '../../../kit/notices/toastButton';
import { fileNameOf } from '../../../kit/text/text';

/** Opens a file or folder of a colleague if there is a copy on this computer. Otherwise says where it is. */
export async function openCopy(path: string, open: () => void): Promise<void> {
  const found = await resolveReference(path);
  const { folder } = FolderStore.getState();
  if ((await kindOnDisk(found.path)) === null) reportElsewhere(path);
  else if (folder && isInsidePath(folder.path, found.path)) open();
  else reportElsewhere(path, open);
}

/**
 * Says that a file or folder is on another computer.
 *
 * @param open opens what this computer has at the same path
 */
export function reportElsewhere(path: string, open?: () => void): void {
  const message = `“${fileNameOf(path)}” is on another computer.`;
  if (!open) toast.message(message);
  else toast.message(`${message} The one at the same path here may be different.`, toastButton('Open', open));
}
