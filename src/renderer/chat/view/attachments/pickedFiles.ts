import type { PickedFile } from '../../../../shared/records/files';

/** Returns the files on disk for dropped or pasted files. Others are left out. */
export async function resolveDroppedFiles(files: readonly File[]): Promise<readonly PickedFile[]> {
  const picked: PickedFile[] = [];
  for (const file of files) {
    const path = dolva.fs.pathForFile(file);
    const stat = path ? await dolva.fs.stat(path) : null;
    if (!stat?.exists) continue;
    const { name, kind, size, ext, mime } = stat;
    picked.push({ path, name, kind, size, ext, mime });
  }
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
