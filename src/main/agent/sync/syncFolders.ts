import { dirname, isAbsolute, join, resolve } from 'node:path';
import { sha256Of } from '../../../node/sha256';
import type { SyncTrackRequest } from '../../../shared/records/tools';
import { foldCase, isWithinPath } from '../../files/paths';
import { realTarget } from '../../files/realTarget';
import { safeFolderName, type Workspaces } from '../workspace';

export interface SyncFolder {
  readonly key: string;
  readonly area: 'chat' | 'project';
  readonly root: string;
  readonly manifestPath: string;
}

export interface SyncPlaces {
  readonly platform: NodeJS.Platform;
  readonly home: string;
  readonly userData: string;
  readonly workspaces: Pick<Workspaces, 'chatWorkspacePaths'>;
}

/** Returns the folders that the agent of a chat works in: the chat's own folder and the project folder. */
export async function syncFoldersOf(
  { chat_id: chatId, project_id: projectId, workspace }: SyncTrackRequest,
  places: SyncPlaces,
): Promise<readonly SyncFolder[]> {
  const folder = (key: string, area: SyncFolder['area'], root: string): SyncFolder => {
    return { key, area, root, manifestPath: join(places.userData, 'blob-sync', `${key}.json`) };
  };
  const { root } = places.workspaces.chatWorkspacePaths(chatId);
  const chat = folder(`chat-${safeFolderName(chatId)}`, 'chat', root);

  const project = workspace?.project;
  if (typeof project !== 'string' || !isAbsolute(project)) return [chat];
  const path = resolve(project);
  const held = await ownPlaceIn(path, places);
  if (held !== undefined || dirname(path) === path) {
    console.warn(`[blob-sync] the project folder holds ${held ?? 'a whole drive'}; it is not synced`);
    return [chat];
  }
  const id = projectId || '';
  const digest = sha256Of(Buffer.from(`${id}\n${path}`)).slice(0, 16);
  return [chat, folder(`project-${id ? safeFolderName(id) : 'none'}-${digest}`, 'project', path)];
}

/**
 * Returns which of the app's own folders are inside a folder, if any. A folder that contains all chats
 * probably contains all other files of the user, too. A folder that contains the app's data changes with
 * every upload, so uploads would never end.
 */
async function ownPlaceIn(
  folder: string,
  { platform, home, userData }: SyncPlaces,
): Promise<string | undefined> {
  const real = async (path: string) => foldCase(await realTarget(path), platform);
  const outer = await real(folder);
  const places = { '~/Dolva': join(home, 'Dolva'), "the app's data": userData };
  for (const [name, place] of Object.entries(places)) {
    if (isWithinPath(await real(place), outer)) return name;
  }
  return undefined;
}
