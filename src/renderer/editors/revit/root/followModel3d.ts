import type { Stop } from '../../../../shared/lifecycle';
import { keepTryingToLoad } from '../../kit/keepTryingToLoad';
import type { RevitDocStore, RevitEditor } from '../editorTypes';
import { activeRevitView } from '../store/readers';

/** Delays in ms after the last edit, so that several edits in a row cause only one patch or export. */
const PATCH_DELAY_MS = 800;
const EXPORT_DELAY_MS = 4000;

/** Limits for the patches on top of an exported model. If one is exceeded, the model is exported again. */
const MAX_ELEMENTS = 2000;
const MAX_TRIANGLES = 300_000;
const MAX_SHARE_OF_MODEL = 0.25;
const MAX_PATCHES = 60;

/**
 * Times in ms for exporting a patched model again: only if the export is old, there were no recent edits, and
 * another view is active.
 */
const TIDY_CHECK_MS = 60_000;
const TIDY_AGE_MS = 20 * 60_000;
const TIDY_QUIET_MS = 2 * 60_000;

/** Keeps the 3D model of a tab up to date: with patches while they are small, otherwise with a new export. */
export function followModel3d(store: RevitDocStore, model: RevitEditor['model']): Stop {
  const state = () => store.getState();
  const { src } = state();
  let isPatching = false;
  /** The last export and the number of patches applied to it. */
  let base = { at: Date.now(), patches: 0 };
  let patching: ReturnType<typeof setTimeout> | undefined;
  let exporting: ReturnType<typeof setTimeout> | undefined;

  const after = (delay: number, run: () => void) =>
    setTimeout(run, Math.max(0, state().lastEditAt + delay - Date.now()));

  function schedule(): void {
    clearTimeout(patching);
    clearTimeout(exporting);
    const { pending3d, stale3d, modelLoad } = state();
    if (modelLoad !== 'loaded') return;
    if (pending3d && !isPatching) patching = after(PATCH_DELAY_MS, () => void patch());
    if (stale3d && activeRevitView(state())?.kind === '3d') {
      exporting = after(EXPORT_DELAY_MS, () => state().bumpModelRefresh());
    }
  }

  async function patch(): Promise<void> {
    isPatching = true;
    state().beginModelPatch();
    try {
      const result = await dolva.models.patchRevit3D(src);
      if (result.status === 'rebuild') state().bumpModelRefresh();
      else if (result.status === 'failed') state().markStale3d();
      else if (result.status === 'ready') {
        const stats = await model()?.applyPatch(result);
        // These changes will not be delivered again, so the model must be exported.
        if (!stats) state().markStale3d();
        else {
          base.patches++;
          const most = Math.max(MAX_TRIANGLES, MAX_SHARE_OF_MODEL * stats.baseTriangles);
          const isTooMuch =
            stats.deltaElements > MAX_ELEMENTS || stats.deltaTriangles > most || stats.patches > MAX_PATCHES;
          if (isTooMuch) state().bumpModelRefresh();
        }
      }
    } catch {
      state().markStale3d();
    } finally {
      isPatching = false;
      schedule();
    }
  }

  const first = keepTryingToLoad({
    state,
    isShown: () => activeRevitView(state())?.kind === '3d',
    model,
  });
  const stop = store.subscribe((now, before) => {
    first.check();
    if (now.modelRefresh !== before.modelRefresh) base = { at: Date.now(), patches: 0 };
    if (
      now.pending3d !== before.pending3d ||
      now.stale3d !== before.stale3d ||
      now.modelLoad !== before.modelLoad ||
      now.editCount !== before.editCount ||
      now.activeViewId !== before.activeViewId
    ) {
      schedule();
    }
  });
  const tidying = setInterval(() => {
    const { modelLoad, lastEditAt } = state();
    const isDue =
      base.patches > 0 &&
      Date.now() - base.at > TIDY_AGE_MS &&
      Date.now() - lastEditAt > TIDY_QUIET_MS &&
      activeRevitView(state())?.kind !== '3d';
    if (modelLoad === 'loaded' && isDue) state().bumpModelRefresh();
  }, TIDY_CHECK_MS);
  return () => {
    stop();
    first.end();
    clearInterval(tidying);
    clearTimeout(patching);
    clearTimeout(exporting);
  };
}
