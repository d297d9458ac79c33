import type { ProjectSource, ProjectSummary } from '../../../shared/protocol/rest';
import { ApiError } from '../backend/client';
import type { StillCurrent } from '../backend/turns';
import { ProjectsStore } from '../projects/ProjectsStore';
import { latestFirst } from '../projects/projectRecords';
import { exclusively } from '../settings/exclusively';
import { forgetDetailSearch, searchDetails } from './detailSearch';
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
  mapped(): Promise<string | undefined>;
  /** Somebody lost patience with an earlier try, whose requests may still be waiting. */
  readonly anew: boolean;
  readonly still: StillCurrent;
  /** Keeps the project of a folder for the next time. */
  remember(projectId: string): Promise<void>;
}

export interface FolderProject {
  readonly projectId: string;
  /** The service was given the list of its files just now, with its sources. */
  readonly indexed: boolean;
}

/** Time in ms after which the user is told that the service doesn't respond. */
const LIST_WITHIN_MS = 20_000;
const waitFor = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

const UNREACHABLE = 'Could not reach Dolva. Check your connection and retry.';

/**
 * Finds or makes the project of a folder and sees that the folder is one of its sources. Null when the folder
 * was left meanwhile. A project that only can't be reached is never replaced: its chats would be lost to the
 * folder.
 */
export async function projectForFolder(wanted: Wanted): Promise<FolderProject | null> {
  const { folder, known, anew, still } = wanted;
  const projects = ProjectsStore.getState();
  if (anew) forgetDetailSearch();
  // The list goes on loading for minutes, and a folder that can be bound after all is.
  if (!projects.loaded) await Promise.race([projects.load(anew), waitFor(LIST_WITHIN_MS)]);
  if (!still()) return null;
  if (!ProjectsStore.getState().loaded) throw new Error(UNREACHABLE);

  const found = await findProject(wanted);
  if (!still()) return null;
  const reading = found === null ? null : await projects.readProject(found);
  if (!still()) return null;
  if (reading?.kind === 'failed') throw reading.error;
  if (reading?.kind === 'loaded') {
    const projectId = reading.detail.id;
    const indexed = await addSource(projectId, folder, projectId === known);
    return still() ? { projectId, indexed } : null;
  }

  const id = await makeProject(wanted, found);
  if (!still()) return null;
  await projects.loadProject(id);
  if (!still()) return null;
  await projects.setSources(id, [{ path: folder.path, kind: 'folder' }]);
  return still() ? { projectId: id, indexed: true } : null;
}

/** One at a time: two tries for the same folder would each make a project. */
function makeProject({ folder, mapped, remember }: Wanted, gone: string | null): Promise<string> {
  return exclusively(`project of ${folder.key}`, async () => {
    const made = await mapped();
    if (made !== undefined && made !== gone && (await isListed(made))) return made;
    const { id } = await ProjectsStore.getState().createProject({ name: folder.name });
    // Whoever leaves the folder now finds this project on return, rather than a second new one.
    await remember(id);
    return id;
  });
}

async function findProject({ folder, known, mapped: readMapped }: Wanted): Promise<string | null> {
  if (known !== null && (await isListed(known))) return known;
  const mapped = await readMapped();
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
