import type { PickedFile } from '../../../../shared/records/files';
import { reportOutOfReach } from '../../../app/files/droppedPaths';
import { fileNameOf } from '../../../kit/text/text';

/** Returns the dropped or pasted files with these paths. Tells the user about those that can't be accessed. */
export async function resolveDroppedFiles(paths: readonly string[]): Promise<readonly PickedFile[]> {
  const picked: PickedFile[] = [];
  const missing: string[] = [];
  for (const path of paths) {
    const stat = await dolva.fs.stat(path).catch(() => null);
    if (stat?.exists) {
      const { name, kind, size, ext, mime } = stat;
      picked.push({ path, name, kind, size, ext, mime });
    } else missing.push(fileNameOf(path));
  }
  reportOutOfReach(missing);
  return picked;
}

/** Saves pasted images as files. Images that the core refuses are left out. */
export async function savePastedImages(files: readonly File[]): Promise<readonly PickedFile[]> {
  const saved: PickedFile[] = [];
  for (const file of files) {
    const bytes = new Uint8Array(await file.arrayBuffer());
    const picked = await dolva.fs.savePastedImage(bytes, file.type);
    if (picked) saved.push(picked);
  }
  return saved;
}
