import { compareText } from '../../../shared/compareText';
import { isRecord } from '../../../shared/isRecord';
import { pathKey } from './pathKey';

export interface RecentFolder {
  readonly path: string;
  readonly name: string;
  readonly lastOpenedAt: string;
  readonly projectId?: string;
}

export type Recents = readonly RecentFolder[];

const RECENTS_LIMIT = 20;

/** Validates the recent folders from the settings. */
export function readRecents(stored: unknown): Recents {
  if (!Array.isArray(stored)) return [];
  return stored.filter(isRecent).slice(0, RECENTS_LIMIT);
}

/** Moves a folder to the first position. It keeps its project unless a new one is given. */
export function touched(recents: Recents, folder: RecentFolder): Recents {
  const key = pathKey(folder.path);
  const known = recents.find((recent) => pathKey(recent.path) === key);
  const { projectId = known?.projectId, ...rest } = folder;
  const others = recents.filter((recent) => recent !== known && pathKey(recent.path) !== key);
  return [projectId ? { ...rest, projectId } : rest, ...others].slice(0, RECENTS_LIMIT);
}

/** Adds folders that aren't listed yet, and sorts the list by time. */
export function seeded(recents: Recents, candidates: Recents): Recents {
  const known = new Set(recents.map((recent) => pathKey(recent.path)));
  const fresh = candidates.filter(({ path }) => !known.has(pathKey(path)) && known.add(pathKey(path)));
  return [...recents, ...fresh]
    .sort((a, b) => compareText(b.lastOpenedAt, a.lastOpenedAt))
    .slice(0, RECENTS_LIMIT);
}

export function withoutFolder(recents: Recents, path: string): Recents {
  return recents.filter((recent) => pathKey(recent.path) !== pathKey(path));
}

function isRecent(value: unknown): value is RecentFolder {
  return (
    isRecord(value) &&
    typeof value.path === 'string' &&
    typeof value.name === 'string' &&
    typeof value.lastOpenedAt === 'string'
  );
}
