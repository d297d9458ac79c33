import type { ProjectSource, ProjectSummary } from '../../../shared/protocol/rest';
import { backendApi } from '../backend/api';
import { isRefusal } from '../backend/client';
import type { StillCurrent } from '../backend/turns';
import { isNetworkFailure } from '../backend/userErrorMessage';
import { ProjectsStore } from '../projects/ProjectsStore';
import { latestFirst } from '../projects/projectRecords';
import { exclusively } from '../settings/exclusively';
import { forgetDetailSearch, searchDetails } from './detailSearch';
import { pathKey } from './pathKey';

export interface FolderPlace {
  readonly path: string;
  readonly name: string;
  /**
   * Key that the core assigns to the folder. It is the same for links to the folder and for other letter
   * cases.
   */
  readonly key: string;
}

interface Wanted {
  readonly folder: FolderPlace;
  /** Project to which the folder is linked already, or was linked at its former path. */
  readonly knownProjectId: string | null;
  /** Returns the project to which the folder was linked last time. */
  mapped(): Promise<string | undefined>;
  /** Whether the user retries while requests of an earlier attempt may still be waiting. */
  readonly isRetry: boolean;
  readonly still: StillCurrent;
  /** Stores the project of the folder for the next time. */
  remember(projectId: string): Promise<void>;
}

export interface FolderProject {
  readonly projectId: string;
  /** Whether the service has just received the folder's list of files together with its sources. */
  readonly indexed: boolean;
  /** Earlier project of the folder that the user can't open any more, if this one was created in its place. */
  readonly lostProjectId?: string;
}

/** Time in ms after which the user is told that the service doesn't respond. */
const LIST_WITHIN_MS = 20_000;
const waitFor = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

const UNREACHABLE = 'Could not reach Dolva. Check your connection and retry.';

/** Whether linking a folder has only failed because the service couldn't be reached. */
export function isUnreachable(error: unknown): boolean {
  return isNetworkFailure(error) || (error instanceof Error && error.message === UNREACHABLE);
}

/**
 * Finds or creates the project of a folder, and adds the folder to its sources. Returns null if the folder
 * was closed in the meantime. A project that merely can't be reached is never replaced, because the folder
 * would lose its chats.
 */
export async function projectForFolder(wanted: Wanted): Promise<FolderProject | null> {
  const { folder, knownProjectId, isRetry, still } = wanted;
  const projects = ProjectsStore.getState();
  if (isRetry) forgetDetailSearch();
  // The list keeps loading for minutes after this timeout. The folder is linked as soon as that succeeds.
  if (!projects.loaded) await Promise.race([projects.load(isRetry), waitFor(LIST_WITHIN_MS)]);
  if (!still()) return null;
  if (!ProjectsStore.getState().loaded) throw new Error(UNREACHABLE);

  const found = await findProject(wanted);
  if (!still()) return null;
  if (found !== null) await dolva.projects.chooseRoot(found, folder.path);
  const reading = found === null ? null : await projects.readProject(found);
  if (!still()) return null;
  if (reading?.kind === 'failed') throw reading.error;
  if (reading?.kind === 'loaded') {
    const projectId = reading.detail.id;
    const indexed = await addSource(projectId, folder, projectId === knownProjectId);
    return still() ? { projectId, indexed } : null;
  }

  const lostProjectId = await wanted.mapped();
  const id = await makeProject(wanted, found);
  if (!still()) return null;
  await dolva.projects.chooseRoot(id, folder.path);
  await projects.loadProject(id);
  if (!still()) return null;
  await projects.setSources(id, [{ path: folder.path, kind: 'folder' }]);
  if (!still()) return null;
  return { projectId: id, indexed: true, ...(lostProjectId !== id && { lostProjectId }) };
}

/**
 * Creates a project, or returns the one that another attempt has created. Attempts for the same folder run
 * one after the other, because each would create a project.
 */
function makeProject({ folder, mapped, remember }: Wanted, gone: string | null): Promise<string> {
  return exclusively(`project of ${folder.key}`, async () => {
    const made = await mapped();
    if (made !== undefined && made !== gone && (await isListed(made))) return made;
    const { id } = await ProjectsStore.getState().createProject({ name: folder.name });
    // Stored immediately, so that the folder gets this project again if the user closes it now.
    await remember(id);
    return id;
  });
}

async function findProject({ folder, knownProjectId, mapped: readMapped }: Wanted): Promise<string | null> {
  if (knownProjectId !== null && (await isListed(knownProjectId))) return knownProjectId;
  const mapped = await readMapped();
  if (mapped !== undefined && (await isListed(mapped))) return mapped;
  const loaded = await projectAt(folder);
  if (loaded) return loaded.id;
  const complete = await searchDetails();
  const found = await projectAt(folder);
  if (!found && !complete) throw new Error(UNREACHABLE);
  return found?.id ?? null;
}

/**
 * Whether the user's projects include this one. Checks with the service if the list lacks it, because another
 * window may have created it.
 */
async function isListed(projectId: string): Promise<boolean> {
  const listed = () => ProjectsStore.getState().projects.some(({ id }) => id === projectId);
  if (listed()) return true;
  const { readProject, load } = ProjectsStore.getState();
  const reading = await readProject(projectId);
  if (reading.kind === 'loaded') await load();
  // The stored mapping survives a sign-out, so the project may belong to another user.
  const foreign = reading.kind === 'failed' && isRefusal(reading.error, 403);
  if (reading.kind === 'failed' && !foreign) throw reading.error;
  return listed();
}

/**
 * Returns the most recent project that has this folder as a source. A shared project only counts if the folder
 * was opened for it before, because its other members can add any folder.
 */
async function projectAt(folder: FolderPlace): Promise<ProjectSummary | undefined> {
  const { projects, localSources } = ProjectsStore.getState();
  const keys = [pathKey(folder.path), folder.key];
  const isFolder = ({ path }: ProjectSource) => keys.includes(pathKey(path));
  const candidates = projects.filter(({ id }) => folderSources(id).some(isFolder)).sort(latestFirst);
  for (const project of candidates) {
    if (localSources(project.id).some(isFolder) || !(await isShared(project.id))) return project;
  }
  return undefined;
}

async function isShared(projectId: string): Promise<boolean> {
  const members = await backendApi.projects.members.list(projectId);
  return members?.items.some(({ role }) => role !== 'owner') ?? true;
}

/** Adds the folder to the project's sources. Returns false if it was already included. */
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
    .listedSources(projectId)
    .filter(({ kind }) => kind === 'folder');
}
