import { open, unlink } from 'node:fs/promises';

/**
 * Writes a file that must not exist yet, so that one made by another program meanwhile is never touched.
 * A file that could not be written whole is taken away again.
 */
export async function writeNewFile(path: string, content: Uint8Array): Promise<void> {
  const file = await open(path, 'wx');
  try {
    await file.writeFile(content);
    // Some disks tell only now that they are full, and whoever renames the file relies on its content.
    await file.sync();
  } catch (error) {
    await file.close().catch(() => {});
    await unlink(path).catch(() => {});
    throw error;
  }
  await file.close();
}
