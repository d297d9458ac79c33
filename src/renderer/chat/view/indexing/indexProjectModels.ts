import { toast } from 'sonner';
import { useStore } from 'zustand';
import { LayoutStore } from '../../../app/layout/LayoutStore';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { START_FAILED } from './IndexOfferPanel';
import { IndexStatusStore } from './IndexStatusStore';

/** Whether the project has local folders whose models have not been indexed yet. */
export function useCanIndex(projectId: string): boolean {
  const hasFolders = useStore(ProjectsStore, ({ localRoots }) => localRoots(projectId).length > 0);
  const isIndexed = useStore(
    IndexStatusStore,
    ({ byProject }) => (byProject[projectId]?.models ?? []).length > 0,
  );
  return hasFolders && !isIndexed;
}

/**
 * Indexes the models of a project at the user's request, even if an earlier offer was declined. The progress
 * is shown in the chat panel.
 */
export async function indexProjectModels(projectId: string): Promise<void> {
  const { accept } = IndexStatusStore.getState();
  try {
    await accept(projectId, ProjectsStore.getState().localRoots(projectId));
  } catch {
    toast.error(START_FAILED);
    return;
  }
  LayoutStore.getState().setRightOpen(true);
  const models = IndexStatusStore.getState().byProject[projectId]?.models ?? [];
  if (models.length > 0) return;
  toast.message(
    'The folders of this project contain no Archicad, Revit or Rhino models. New models are indexed automatically.',
  );
}
