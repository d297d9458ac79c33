import { toast } from 'sonner';
import { useStore } from 'zustand';
import { LayoutStore } from '../../../app/layout/LayoutStore';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { START_FAILED } from './IndexOfferPanel';
import { IndexStatusStore } from './IndexStatusStore';
import { PLUGIN_LABELS, pluginNeedText } from './progress';

/**
 * Whether the project has local folders with models that are not indexed, perhaps because the user skipped
 * them.
 */
export function useCanIndex(projectId: string): boolean {
  const hasFolders = useStore(ProjectsStore, ({ localRoots }) => localRoots(projectId).length > 0);
  const isIndexed = useStore(IndexStatusStore, ({ byProject }) => {
    const { models = [] } = byProject[projectId] ?? {};
    return models.length > 0 && !models.some(({ skipped }) => skipped);
  });
  return hasFolders && !isIndexed;
}

/**
 * Indexes the models of a project at the user's request, even if an earlier offer was declined or a model was
 * skipped. The progress is shown in the chat panel.
 */
export async function indexProjectModels(projectId: string): Promise<void> {
  const { accept, retry } = IndexStatusStore.getState();
  const models = () => IndexStatusStore.getState().byProject[projectId]?.models ?? [];
  try {
    await accept(projectId, ProjectsStore.getState().localRoots(projectId));
    const skipped = models().filter((model) => model.skipped);
    for (const { path } of skipped) await retry(projectId, path);
    if (skipped.length > 0) toast.message('The skipped models are now indexed in the background.');
  } catch {
    toast.error(START_FAILED);
    return;
  }
  LayoutStore.getState().setRightOpen(true);
  // The chat panel may not show these models, because the chat doesn't wait for them.
  for (const need of IndexStatusStore.getState().byProject[projectId]?.plugins ?? []) {
    if (need.installable) continue;
    toast.message(PLUGIN_LABELS[need.plugin] ?? need.plugin, { description: pluginNeedText(need) });
  }
  if (models().length > 0) return;
  toast.message('This project has no Archicad, Revit or Rhino models.');
}
