import { useResponse } from '../../kit/useResponse';
import { useRevit, useRevitEdits } from '../editorContext';

/** Returns the name of a view's phase. Empty for views without one, and until Revit has responded. */
export function useViewPhase(viewId: number | null): string {
  const edits = useRevitEdits();
  const version = useRevit((state) => state.listsVersion);
  const read = async () => (viewId === null ? '' : ((await edits.viewPhase(viewId))?.name ?? ''));
  return useResponse(String(viewId), read, version).value ?? '';
}
