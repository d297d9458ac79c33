import type { ProjectSummary } from '../../../shared/protocol/rest';
import { type ProjectsData, ProjectsStore } from '../projects/ProjectsStore';
import { forgetDetailSearch, searchDetails } from './detailSearch';
import type { Recents } from './recents';

/** Loads the projects that were added since, by an invitation or on another computer, with their sources. */
export async function findProjectsElsewhere(): Promise<void> {
  await ProjectsStore.getState().load();
  forgetDetailSearch();
  await searchDetails();
}

/** Returns the projects whose folders are all on other computers, so that nothing here opens them yet. */
export function projectsElsewhere(
  { projects, details }: Pick<ProjectsData, 'projects' | 'details'>,
  recents: Recents,
  machineId: string | undefined,
): readonly ProjectSummary[] {
  const opened = new Set(recents.map(({ projectId }) => projectId));
  return projects.filter(({ id }) => {
    const sources = details[id]?.sources ?? [];
    return (
      machineId !== undefined &&
      !opened.has(id) &&
      sources.some(({ kind }) => kind === 'folder') &&
      sources.every(({ machine_id }) => machine_id !== machineId)
    );
  });
}
