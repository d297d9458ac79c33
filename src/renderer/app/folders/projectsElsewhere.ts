import type { ProjectSummary } from '../../../shared/protocol/rest';
import { type ProjectsData, ProjectsStore } from '../projects/ProjectsStore';
import { forgetDetailSearch, searchDetails } from './detailSearch';
import { pathKey } from './pathKey';
import type { Recents } from './recents';

/** Loads the projects that were added since, by an invitation or on another computer, with their sources. */
export async function findProjectsElsewhere(): Promise<void> {
  await ProjectsStore.getState().load();
  forgetDetailSearch();
  await searchDetails();
}

/**
 * Returns the projects that no folder here opens: their folders are on other computers, or belong to another
 * project by now. The latter happens to a member who was removed, opened the folder again and is then invited
 * again.
 */
export function projectsElsewhere(
  { projects, details, chosenPaths }: Pick<ProjectsData, 'projects' | 'details' | 'chosenPaths'>,
  recents: Recents,
  machineId: string | undefined,
): readonly ProjectSummary[] {
  const opened = new Set(recents.map(({ projectId }) => projectId));
  const isOpenedBy = (path: string, id: string) => {
    const recent = recents.find((folder) => pathKey(folder.path) === pathKey(path));
    return recent?.projectId === id || !projects.some((project) => project.id === recent?.projectId);
  };
  return projects.filter(({ id, role }) => {
    const sources = details[id]?.sources ?? [];
    // The other members of a shared project can add any folder to it.
    const isOwnChoice = (path: string) => role !== 'member' || chosenPaths[id]?.includes(path);
    return (
      machineId !== undefined &&
      !opened.has(id) &&
      sources.some(({ kind }) => kind === 'folder') &&
      sources.every(
        ({ machine_id, path }) => machine_id !== machineId || !isOwnChoice(path) || !isOpenedBy(path, id),
      )
    );
  });
}
