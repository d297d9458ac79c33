import type { ProjectSource, ProjectSummary } from '../../../shared/protocol/rest';
import { ApiError } from '../backend/client';
import type { StillCurrent } from '../backend/turns';
import { ProjectsStore } from '../projects/ProjectsStore';
import { latestFirst } from '../projects/projectRecords';
import { searchDetails } from './detailSearch';
import { pathKey } from './pathKey';

export interface FolderPlace {
  readonly path: string;
  readonly name: string;
  /** The core's key of the folder, which sees through links and letter case. */
  readonly key: string;
}

interface Wanted {
  readonly folder: FolderPlace;
  /** The project that the folder had at its former place. */
  readonly known: string | null;
  /** The project to which the folder was bound the last time. */
  readonly mapped: string | undefined;
  readonly still: StillCurrent;
  /** Keeps the project of a folder for the next time. */
  remember(projectId: string): Promise<void>;
}

export interface FolderProject {
  readonly projectId: string;
  /** The service was given the list of its files just now, with its sources. */
  readonly indexed: boolean;
}

const UNREACHABLE = 'Could not reach Dolva. Check your connection and retry.';

/**
 * Finds or makes the project of a folder and sees that the folder is one of its sources. Null when the folder
 * was left meanwhile. A project that only can't be reached is never replaced: its chats would be lost to the
 * folder.
 */
export async function projectForFolder(wanted: Wanted): Promise<FolderProject | null> {
  const { folder, known, still } = wanted;
  const projects = ProjectsStore.getState();
  if (!projects.loaded) await projects.load();
  if (!still()) return null;
  if (!ProjectsStore.getState().loaded) throw new Error(UNREACHABLE);

  const found = await findProject(wanted);
  if (!still()) return null;
  const reading = found === null ? null : await projects.readProject(found);
  if (!still()) return null;
  if (reading?.kind === 'failed') throw reading.error;
  if (reading?.kind === 'loaded') {
    const projectId = reading.detail.id;
    const indexed = await addSource(projectId, folder, known !== null);
    return still() ? { projectId, indexed } : null;
  }

  const { id } = await projects.createProject({ name: folder.name });
  // Whoever leaves the folder now finds this project on return, rather than a second new one.
  await wanted.remember(id);
  if (!still()) return null;
  await projects.loadProject(id);
  if (!still()) return null;
  await projects.setSources(id, [{ path: folder.path, kind: 'folder' }]);
  return still() ? { projectId: id, indexed: true } : null;
}

async function findProject({ folder, known, mapped }: Wanted): Promise<string | null> {
  if (known !== null) return known;
  if (mapped !== undefined && (await isListed(mapped))) return mapped;
  const loaded = projectAt(folder);
  if (loaded) return loaded.id;
  const complete = await searchDetails();
  const found = projectAt(folder);
  if (!found && !complete) throw new Error(UNREACHABLE);
  return found?.id ?? null;
}

/** Looks again when the list lacks a project: another window may have made it since. */
async function isListed(projectId: string): Promise<boolean> {
  const listed = () => ProjectsStore.getState().projects.some(({ id }) => id === projectId);
  if (listed()) return true;
  const { readProject, load } = ProjectsStore.getState();
  const reading = await readProject(projectId);
  if (reading.kind === 'loaded') await load();
  // The map outlives a sign-out, so the project may be none of this user's business.
  const foreign =
    reading.kind === 'failed' && reading.error instanceof ApiError && reading.error.status === 403;
  if (reading.kind === 'failed' && !foreign) throw reading.error;
  return listed();
}

/** The project with this folder among its own, the latest of several. */
function projectAt(folder: FolderPlace): ProjectSummary | undefined {
  const keys = [pathKey(folder.path), folder.key];
  return ProjectsStore.getState()
    .projects.filter(({ id }) => folderSources(id).some(({ path }) => keys.includes(pathKey(path))))
    .sort(latestFirst)[0];
}

/** False when the folder was among the project's sources already. */
async function addSource(projectId: string, folder: FolderPlace, moved: boolean): Promise<boolean> {
  const { localSources, setSources } = ProjectsStore.getState();
  if (folderSources(projectId).some(({ path }) => pathKey(path) === pathKey(folder.path))) return false;
  const others = localSources(projectId).filter(({ kind }) => !(moved && kind === 'folder'));
  await setSources(projectId, [
    ...others.map(({ path, kind }) => ({ path, kind })),
    { path: folder.path, kind: 'folder' },
  ]);
  return true;
}

export function folderSources(projectId: string): readonly ProjectSource[] {
  return ProjectsStore.getState()
    .localSources(projectId)
    .filter(({ kind }) => kind === 'folder');
}
