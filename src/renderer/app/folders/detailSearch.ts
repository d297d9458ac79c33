import { inBatches } from '../../../shared/inBatches';
import { ProjectsStore } from '../projects/ProjectsStore';

const SEARCHED_PROJECTS = 60;
const AT_A_TIME = 6;

let search: Promise<boolean> | null = null;

/**
 * Loads the project details that show which folder belongs to which project, once for each user. Returns
 * false if some could not be loaded; the next call then retries those.
 */
export function searchDetails(): Promise<boolean> {
  search ??= loadMissingDetails().then((complete) => {
    if (!complete) search = null;
    return complete;
  });
  return search;
}

export function forgetDetailSearch(): void {
  search = null;
}

async function loadMissingDetails(): Promise<boolean> {
  const { projects, details, readProject } = ProjectsStore.getState();
  const missing = projects.filter(({ id }) => !details[id]).slice(0, SEARCHED_PROJECTS);
  const readings = await inBatches(missing, AT_A_TIME, ({ id }) => readProject(id));
  return readings.every(({ kind }) => kind !== 'failed');
}
