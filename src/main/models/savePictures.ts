import { mkdir, writeFile } from 'node:fs/promises';
import { isAbsolute, join } from 'node:path';
import { errorCodeOf } from '../../node/errorCodeOf';
import type { CaptureRequest, RenderToSave, SavedPicture } from '../../shared/records/models';
import type { ChatWorkspace } from '../../shared/records/tools';
import { kindAt } from '../../shell/kindAt';
import { writeNewFile } from '../files/writeNewFile';

export interface PictureFolders {
  readonly workspaces: { ensureChatWorkspace(chatId: string): Promise<ChatWorkspace> };
}

const MAX_NAME_LENGTH = 120;
const UNSAFE = /[^A-Za-z0-9._-]+/g;

/** Saves a capture. An earlier one of the same name is replaced. */
export async function saveModelCapture(
  { chatId, name, bytes }: CaptureRequest,
  { workspaces }: PictureFolders,
): Promise<SavedPicture> {
  const { intermediate } = await workspaces.ensureChatWorkspace(chatId);
  const folder = join(intermediate, 'captures');
  await mkdir(folder, { recursive: true });
  const title = name.replace(UNSAFE, '-').replace(/^-+|-+$/g, '') || 'capture';
  const path = join(folder, /\.png$/i.test(title) ? title : `${title}.png`);
  await writeFile(path, bytes);
  return { path, size: bytes.length };
}

/** Saves a render in its project, or in Dolva's folder if the project's folder is gone or can't be written to. */
export async function saveModelRender(
  { folder = '', name, bytes }: RenderToSave,
  home: string,
): Promise<SavedPicture> {
  if (isAbsolute(folder) && (await kindAt(folder)) !== null) {
    try {
      return await saveRenderIn(folder, name, bytes);
    } catch (error) {
      console.warn('[models] a render could not be saved in its project:', error);
    }
  }
  return saveRenderIn(join(home, 'Dolva'), name, bytes);
}

/** Saves a render under a free name, so that it never replaces another. */
async function saveRenderIn(folder: string, name: string, bytes: Uint8Array): Promise<SavedPicture> {
  const renders = join(folder, 'renders');
  await mkdir(renders, { recursive: true });
  const title = name
    .replace(/\.png$/i, '')
    .replace(UNSAFE, '-')
    .replace(/^[-.]+|-+$/g, '')
    .slice(0, MAX_NAME_LENGTH);
  for (let copy = 1; ; copy += 1) {
    const path = join(renders, `${title || 'render'}${copy === 1 ? '' : `-${copy}`}.png`);
    try {
      await writeNewFile(path, bytes);
      return { path, size: bytes.length };
    } catch (error) {
      if (errorCodeOf(error) !== 'EEXIST') throw error;
    }
  }
}
