import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { IMAGE_TYPES } from '../../shared/imageTypes';
import { writeNewFile } from './writeNewFile';

const MAX_BYTES = 25 * 1024 * 1024;
const MAX_NAMES = 100;

/**
 * Saves an image and returns the path of the new file, or null if the type isn't supported or the image is
 * too large.
 */
export async function savePastedImage(home: string, bytes: unknown, type: unknown): Promise<string | null> {
  const mime = String(type).toLowerCase();
  const [ext] = [...IMAGE_TYPES].find(([, known]) => known === mime) ?? [];
  if (!ext || !(bytes instanceof Uint8Array) || bytes.length === 0 || bytes.length > MAX_BYTES) return null;
  const folder = join(home, 'Dolva', 'pasted');
  await mkdir(folder, { recursive: true });
  const title = `Pasted image ${timeText(new Date())}`;
  for (let attempt = 1; attempt <= MAX_NAMES; attempt++) {
    const path = join(folder, `${title}${attempt === 1 ? '' : ` (${attempt})`}.${ext}`);
    try {
      await writeNewFile(path, bytes);
      return path;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
  return null;
}

/** Returns the local time without colons, which Windows doesn't allow in file names. */
function timeText(time: Date): string {
  const two = (value: number) => String(value).padStart(2, '0');
  const date = [time.getFullYear(), two(time.getMonth() + 1), two(time.getDate())].join('-');
  return `${date} at ${[time.getHours(), time.getMinutes(), time.getSeconds()].map(two).join('.')}`;
}
