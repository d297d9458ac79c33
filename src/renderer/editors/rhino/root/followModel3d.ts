import { Owner, type Stop } from '../../../../shared/lifecycle';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import { isAbort } from '../../../models/aborted';
import { CoalescedTask } from '../../kit/CoalescedTask';
import type { RhinoDocStore } from '../editorTypes';
import type { Model3d } from './Model3d';

/** Delay in ms that combines a burst of changes into one patch. */
const PATCH_DELAY_MS = 120;
const RETRY_MS = 10_000;
const UNPATCHED =
  'The 3D view does not show the latest changes yet. Dolva keeps trying to load them from Rhino.';

interface DocumentReader {
  isReading(): boolean;
  /** Reads in the background whatever is outdated. */
  update(): void;
  /** Reads the whole document again. */
  reload(): void;
}

export interface FollowedModel3d {
  /** Requests changed shapes after a short delay. Further calls in the meantime have no effect. */
  patchSoon(): void;
  /** Notes that the model may lack changes, which `patchIfDue` then requests. */
  noteMissed(): void;
  /** Requests the changes that had to wait while the document was being read. */
  patchIfDue(): void;
  readonly end: Stop;
}

/** Keeps the 3D model of a tab up to date with patches from Rhino. */
export function followModel3d(
  store: RhinoDocStore,
  model: Model3d,
  document: DocumentReader,
): FollowedModel3d {
  const state = () => store.getState();
  const { src } = state();
  const owner = new Owner(`3D model of ${src}`);
  /** Whether the model lacks a change that can't be patched yet. */
  let isDue = false;
  let patchTimer: ReturnType<typeof setTimeout> | undefined;
  let retryTimer: ReturnType<typeof setTimeout> | undefined;
  owner.own(() => clearTimeout(patchTimer));
  owner.own(() => clearTimeout(retryTimer));

  const patching = new CoalescedTask(async () => {
    // The model that is being loaded may or may not contain the change, so the patch waits for it.
    isDue = document.isReading();
    if (isDue) return;
    try {
      await applyPatch();
      if (!owner.ended && model.warning === UNPATCHED) model.setWarning(null);
    } catch (error) {
      if (!isAbort(error) && !owner.ended) retryLater(coreErrorMessage(error));
    }
  });
  const patch = () => void patching.run();

  async function applyPatch(): Promise<void> {
    const answer = await dolva.models.patchRhino3D(src);
    if (owner.ended) return;
    if (answer.status === 'failed') throw new Error(answer.message);
    if (answer.status === 'rebuild') document.reload();
    if (answer.status !== 'ready') return;
    const outcome = await model.patch(answer);
    if (outcome === 'needs export') document.reload();
    if (outcome === 'needs load') document.update();
  }

  function retryLater(reason: string): void {
    if (model.warning !== UNPATCHED) state().log(`The 3D view did not update: ${reason}`, 'error');
    model.setWarning(UNPATCHED);
    isDue = true;
    clearTimeout(retryTimer);
    retryTimer = setTimeout(patch, RETRY_MS);
  }

  return {
    patchSoon() {
      // A pending timer isn't restarted, so that the view also follows changes that never pause.
      patchTimer ??= setTimeout(() => {
        patchTimer = undefined;
        patch();
      }, PATCH_DELAY_MS);
    },
    noteMissed() {
      isDue = state().live?.state === 'live';
    },
    patchIfDue() {
      if (isDue) patch();
    },
    end: owner.end,
  };
}
