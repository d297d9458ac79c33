import { toast } from 'sonner';
import { foldedText } from '../../../shared/foldedText';
import { Owner } from '../../../shared/lifecycle';
import type { ProjectSummary } from '../../../shared/protocol/rest';
import { fileNameOf } from '../../kit/text/text';
import { backendApi } from '../backend/api';
import type { StillCurrent } from '../backend/turns';
import { AppInfoStore } from '../info/AppInfoStore';
import { ProjectsStore } from '../projects/ProjectsStore';
import { latestFirst } from '../projects/projectRecords';
import { UiSettingsStore } from '../settings/UiSettingsStore';
import type { FolderPlace } from './folderProject';
import { pathKey } from './pathKey';
import { findProjectsElsewhere, projectsElsewhere } from './projectsElsewhere';
import type { Recents } from './recents';

/** Owns the question that is shown. */
let question = new Owner('question about the project of a folder');

/**
 * Asks whether a folder belongs to a project that has no folder on this computer, if both have the same name and
 * the folder's own project is empty. Users often open their copy of a folder without knowing that it gets a new
 * project.
 */
export async function offerOtherProject(
  folder: FolderPlace,
  projectId: string,
  recents: Recents,
  still: StillCurrent,
  open: (other: ProjectSummary) => void,
): Promise<void> {
  const isUsed = () => (ProjectsStore.getState().chatsByProject[projectId] ?? []).length > 0;
  if (isUsed() || !(await isEmptyProject(projectId, folder))) return;
  await findProjectsElsewhere();
  const { projects, details, chosenPaths } = ProjectsStore.getState();
  const machineId = AppInfoStore.getState().info?.machine_id;
  const isSameName = (name: string) => foldedText(name) === foldedText(folder.name);
  const [other] = projectsElsewhere({ projects, details, chosenPaths }, recents, machineId)
    .filter(
      ({ id, name }) =>
        isSameName(name) || details[id]?.sources.some(({ path }) => isSameName(fileNameOf(path))),
    )
    .sort(latestFirst);
  if (!other || isUsed() || !still()) return;
  withdrawOtherProject();
  const id = toast.message(`Is this the folder of “${other.name}”?`, {
    description: 'That project has no folder on this computer yet. This folder has a new, empty project.',
    duration: Number.POSITIVE_INFINITY,
    closeButton: true,
    action: { label: 'Open that project', onClick: () => open(other) },
  });
  question.own(() => toast.dismiss(id));
  // The first message shows that the user stays with this project, which is no longer empty then.
  question.own(ProjectsStore.subscribe(() => isUsed() && withdrawOtherProject()));
}

/** Closes the question if one is shown. */
export function withdrawOtherProject(): void {
  question.end();
  question = new Owner(question.name);
}

/** Whether nobody has written or changed anything in a project since it was created for a folder. */
export async function isEmptyProject(id: string, folder: FolderPlace): Promise<boolean> {
  const { readProject, loadChats } = ProjectsStore.getState();
  const reading = await readProject(id);
  if (reading.kind !== 'loaded') return false;
  const { name, role, instructions, sources } = reading.detail;
  const isAsCreated =
    name === folder.name &&
    role !== 'member' &&
    !instructions &&
    sources.every(({ path }) => pathKey(path) === pathKey(folder.path)) &&
    UiSettingsStore.getState().approvalModeOf(id) === 'ask';
  if (!isAsCreated || (await loadChats(id)).length > 0) return false;
  const members = await backendApi.projects.members.list(id);
  return members?.items.every((member) => member.role === 'owner') ?? false;
}
