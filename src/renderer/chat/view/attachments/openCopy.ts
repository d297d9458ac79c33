import { toast } from 'sonner';
import { kindOnDisk } from '../../../app/files/kindOnDisk';
import { resolveReference } from '../../../app/tabs/fileSearch';
import { fileNameOf } from '../../../kit/text/text';

/** Opens a file or folder of a colleague if there is a copy on this computer. Otherwise says where it is. */
export async function openCopy(path: string, open: () => void): Promise<void> {
  const found = await resolveReference(path);
  if ((await kindOnDisk(found.path)) !== null) open();
  else reportElsewhere(path);
}

export function reportElsewhere(path: string): void {
  toast.message(`“${fileNameOf(path)}” is on another computer.`);
}
