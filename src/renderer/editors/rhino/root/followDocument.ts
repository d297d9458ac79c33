import { createStore } from 'zustand/vanilla';
import { canTakePatch, covers, parseRevision } from '../../../../shared/cad/revision';
import type { RhinoEvent, RhinoLiveState, RhinoPatch } from '../../../../shared/cad/rhino/link';
import { Owner, type Stop } from '../../../../shared/lifecycle';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import { pathKey } from '../../../app/folders/pathKey';
import { type EditorTabsData, EditorTabsStore } from '../../../app/tabs/EditorTabsStore';
import type { ReadonlyStore } from '../../../kit/readonlyStore';
import { isAbort } from '../../../models/aborted';
import { loadFile } from '../../../models/viewer/loadFile';
import type { ViewerLoadState } from '../../../models/viewer/ViewerLoadState';
import { CoalescedTask } from '../../kit/CoalescedTask';
import { keepCurrent } from '../../kit/keepCurrent';
import type { RhinoDocStore, RhinoSnapFinder } from '../editorTypes';
import { DrawnModel } from '../scene/DrawnModel';
import { isSameUnit } from '../scene/frame';
import { recoloredObjects } from '../store/recoloredObjects';

/** Delay in ms that combines a burst of changes into one patch of the 3D model. */
const PATCH_3D_MS = 120;
const PATCH_AGAIN_MS = 10_000;
const UNPATCHED =
  'The 3D view does not show the latest changes yet. Dolva keeps trying to load them from Rhino.';
/** Number of output lines of a finished Rhino command that the history shows. */
const OUTPUT_LINES = 6;

interface DocumentLoad {
  readonly state: ViewerLoadState<DrawnModel>;
  /** Why the 3D model differs from the document in Rhino, or null. */
  readonly warning: string | null;
}

export interface FollowedDocument {
  readonly load: ReadonlyStore<DocumentLoad>;
  /** Returns the drawn model. The previous one stays until the next is ready. */
  drawn(): DrawnModel | null;
  /** Reads the whole document again. */
  reload(): void;
  readonly end: Stop;
}

/**
 * Loads the document of a tab and keeps it up to date with Rhino until the tab closes. `onDrawn` is called
 * after every change of the 3D model.
 */
export function followDocument(
  store: RhinoDocStore,
  snaps: RhinoSnapFinder,
  onDrawn: () => void,
): FollowedDocument {
  const state = () => store.getState();
  const { src } = state();
  const { models } = dolva;
  const owner = new Owner(`Rhino document ${src}`);
  const load = createStore<DocumentLoad>(() => ({ state: { phase: 'preparing' }, warning: null }));
  const setWarning = (warning: string | null) => load.setState({ warning });
  let drawn: DrawnModel | null = null;
  /** Revision from which the 3D model was exported. Null for the model of the saved file. */
  let modelRevision: string | null = null;
  /**
   * Revision in which objects last got another colour from their layer. Patches don't recolour the 3D model.
   */
  let recoloredAt: string | null = null;
  /**
   * Length of the document's unit in metres for which the 3D model was last exported anew. It isn't exported
   * again for the same unit, even if its file names another one.
   */
  let exportedUnit: number | null = null;
  /**
   * Session for which the document was last read. Further attempts for the same session show no loading
   * state.
   */
  let lastReadSession: string | null = null;
  let run: AbortController | null = null;
  /** Patches that arrive while the document is being read. The result may or may not contain them. */
  let pendingPatches: RhinoPatch[] = [];
  /** Whether the 3D model lacks a change that can't be patched yet. */
  let needsPatch = false;
  let patchTimer: ReturnType<typeof setTimeout> | undefined;
  let retryTimer: ReturnType<typeof setTimeout> | undefined;

  const current = keepCurrent({
    isStale: () => areRecordsStale() || isModelStale(),
    mayRead: () => run === null,
    goal: () => sessionIn(state().live),
    read() {
      const goal = sessionIn(state().live);
      // Later reads for the same session only update what is shown, so they run in the background.
      const isKnown = goal === lastReadSession || goal === sessionOf(modelRevision);
      const isQuiet = isKnown && !isInOtherUnit();
      lastReadSession = goal;
      return read({ isQuiet });
    },
  });

  /**
   * Whether the records are outdated: they lack a change that no patch will deliver, or contain unsaved
   * changes of a document that Rhino has closed.
   */
  function areRecordsStale(): boolean {
    const { live, revision } = state();
    if (live?.state === 'live')
      return parseRevision(live.patchedTo) !== null && !covers(revision, live.patchedTo);
    return live !== null && !live.busy && revision !== null && revision !== live.savedTo;
  }

  /** Whether the document's unit has changed since the 3D model was loaded. */
  function isInOtherUnit(): boolean {
    const unit = state().catalog?.unit_scale_m;
    return Boolean(drawn && unit && unit !== exportedUnit && !isSameUnit(drawn.frame.scale, unit));
  }

  /**
   * Whether the 3D model comes from another session, has old colours, or is in another unit. Rhino can only
   * patch models that its current session has exported.
   */
  function isModelStale(): boolean {
    if (isInOtherUnit()) return true;
    const session = sessionOf(modelRevision);
    if (session !== sessionOf(state().revision)) return true;
    return session !== null && session === sessionOf(recoloredAt) && !covers(modelRevision, recoloredAt);
  }

  function applyPatch(patch: RhinoPatch): void {
    const recolored = patch.catalog ? recoloredObjects(state(), patch.catalog) : [];
    if (recolored.length > 0) recoloredAt = patch.reach.to;
    state().applyPatch({ ...patch, objects: [...recolored, ...patch.objects] });
  }

  async function readPackage(signal: AbortSignal): Promise<void> {
    pendingPatches = [];
    const answer = await dolva.rhino.read(src).catch((error: unknown) => ({
      status: 'failed' as const,
      message: coreErrorMessage(error),
    }));
    if (signal.aborted) return;
    if (answer.status === 'ready') {
      const { revision } = answer.package;
      // Objects may have changed without a patch, for example if the document was reopened without saving.
      snaps.forgetAll();
      state().setPackage(answer.package);
      for (const patch of pendingPatches) if (canTakePatch(revision, patch.reach)) applyPatch(patch);
    } else if (drawn) setWarning(`The model shown may be out of date. ${answer.message}`);
    else state().setError(answer.message);
  }

  /** Loads the 3D model. The previous one is shown until the new one is ready. */
  async function readModel(signal: AbortSignal, force: boolean, isQuiet: boolean): Promise<void> {
    const setLoadState = (next: ViewerLoadState<DrawnModel>) => {
      if (!signal.aborted) load.setState({ state: next });
    };
    let from: string | null = null;
    const unit = state().catalog?.unit_scale_m ?? null;
    const end = await loadFile<DrawnModel>(
      src,
      {
        missingReader: (extension) => `No reader for .${extension} files`,
        refusalOf(_bytes, { revision = null, warning = '' }) {
          from = revision;
          // Rhino has exported no model, and the one from the saved file is already shown.
          const isShown = drawn !== null && modelRevision === null && revision === null && warning !== '';
          return isShown ? { phase: 'error', error: warning } : null;
        },
        async show(model, { patches = [], warning = null }, build) {
          const next = await DrawnModel.build(model, patches, { ...build, signal });
          setWarning(warning);
          return next;
        },
      },
      { signal, tell: isQuiet ? () => {} : setLoadState, force },
    );
    if (signal.aborted) {
      if (end.phase === 'ready') end.model.dispose();
    } else if (end.phase === 'ready') {
      const last = drawn;
      [drawn, modelRevision] = [end.model, from];
      if (force) exportedUnit = unit;
      onDrawn();
      last?.dispose();
      setLoadState(end);
    } else if (drawn) {
      const reason = end.phase === 'blocked' ? end.prepared.message : end.phase === 'error' && end.error;
      setWarning(reason || 'The 3D model could not be read.');
      setLoadState({ phase: 'ready', model: drawn });
    } else setLoadState(end);
  }

  /**
   * Reads whatever is outdated, or everything with `force`. The 3D model is shown even if the records can't
   * be read.
   */
  async function read({ force = false, isQuiet = false } = {}): Promise<void> {
    stopReading();
    const controller = new AbortController();
    const { signal } = controller;
    run = controller;
    const reading = (async () => {
      if (!isQuiet) {
        load.setState({ state: { phase: 'preparing' } });
        state().setError(null);
      }
      if (force || !drawn || areRecordsStale()) await readPackage(signal);
      if (signal.aborted) return;
      if (force || !drawn || isModelStale()) {
        await readModel(signal, force || isInOtherUnit(), isQuiet);
      } else {
        load.setState({ state: { phase: 'ready', model: drawn } });
        if (!areRecordsStale()) setWarning(null);
        // If patches of the records were missed, those of the 3D model were missed as well.
        needsPatch = state().live?.state === 'live';
      }
    })();
    // An aborted read must not wait for the core.
    await Promise.race([reading, new Promise((resolve) => signal.addEventListener('abort', resolve))]);
    if (signal.aborted) return;
    run = null;
    if (needsPatch) patch3d();
    current.check();
  }

  function stopReading(): void {
    if (!run) return;
    run.abort();
    run = null;
    if (drawn) load.setState({ state: { phase: 'ready', model: drawn } });
    // Otherwise the next request would join this preparation, which may produce an outdated model.
    models.cancelPrepare(src).catch(() => {});
  }

  const reload = () => void read({ force: true });

  const patching = new CoalescedTask(async () => {
    // The model that is being loaded may or may not contain the change, so the patch waits for it.
    needsPatch = run !== null;
    if (needsPatch) return;
    try {
      const answer = await models.patchRhino3D(src);
      if (owner.ended) return;
      if (answer.status === 'rebuild') reload();
      else if (answer.status === 'failed') throw new Error(answer.message);
      else if (answer.status === 'ready') {
        const outcome = await drawn?.patch(answer);
        if (outcome === 'needs export') reload();
        if (outcome === 'needs load') {
          modelRevision = null;
          void read({ isQuiet: true });
        }
        onDrawn();
      }
      if (load.getState().warning === UNPATCHED) setWarning(null);
    } catch (error) {
      if (isAbort(error) || owner.ended) return;
      if (load.getState().warning !== UNPATCHED) {
        state().log(`The 3D view did not update: ${coreErrorMessage(error)}`, 'error');
      }
      setWarning(UNPATCHED);
      needsPatch = true;
      clearTimeout(retryTimer);
      retryTimer = setTimeout(patch3d, PATCH_AGAIN_MS);
    }
  });

  const patch3d = () => void patching.run();

  function takeLive(live: RhinoLiveState): void {
    const before = state().live;
    state().setLive(live);
    // The document has been opened or closed in Rhino, so the running read uses an outdated source.
    if (run && before && sessionIn(before) !== sessionIn(live)) {
      stopReading();
      if (!drawn) void read();
    }
    current.check();
  }

  function takePatch(patch: RhinoPatch): void {
    if (run) pendingPatches.push(patch);
    snaps.forget([...patch.objects.map(({ id }) => id), ...patch.removed]);
    applyPatch(patch);
    current.check();
    if (!patch.has3d) return;
    // A pending timer isn't restarted, so that the view also follows changes that never pause.
    patchTimer ??= setTimeout(() => {
      patchTimer = undefined;
      patch3d();
    }, PATCH_3D_MS);
  }

  function logEvent({ kind, source, label, count }: RhinoEvent): void {
    if (kind !== 'change' || source === 'editor') return;
    const objects = count === 1 ? '1 object' : `${count.toLocaleString()} objects`;
    // Without objects, a layer or another setting has changed.
    const what = count === 0 ? 'the document' : objects;
    state().log(`${source === 'agent' ? 'Dolva' : 'Rhino'} changed ${what}${label ? ` (${label})` : ''}`);
  }

  /**
   * Reads the document as soon as Rhino reports its changes. If it were read earlier, a change in the meantime
   * would go unreported, and the whole document would have to be read again.
   */
  async function begin(): Promise<void> {
    // Without a connection, the tab shows the saved file.
    const live = await models.watchRhino(src).catch(() => null);
    if (owner.ended) return;
    if (!run && !drawn) void read();
    if (live) takeLive(live);
  }

  const ofThisDocument =
    <Event extends { readonly path: string }>(take: (event: Event) => void) =>
    (event: Event) => {
      if (event.path === src) take(event);
    };
  owner.own(() => {
    run?.abort();
    drawn?.dispose();
    drawn = null;
  });
  owner.own(() => clearTimeout(patchTimer));
  owner.own(() => clearTimeout(retryTimer));
  owner.own(() => void models.unwatchRhino(src));
  owner.own(models.onRhinoLive(ofThisDocument(takeLive)));
  owner.own(models.onRhinoPatch(ofThisDocument(takePatch)));
  owner.own(models.onRhinoCommand(ofThisDocument(({ command }) => state().setCommand(command))));
  owner.own(
    models.onRhinoCommandFinished(
      ofThisDocument(({ output }) => {
        for (const line of output.slice(-OUTPUT_LINES)) state().log(line);
      }),
    ),
  );
  owner.own(models.onRhinoEvent(ofThisDocument(logEvent)));
  owner.own(followFile(src, () => state().live?.state !== 'live' && reload()));
  owner.own(current.end);
  void begin();
  return { load, drawn: () => drawn, reload, end: owner.end };
}

/** Returns the session in which Rhino has the document open, as far as it is known, or null. */
const sessionIn = (live: RhinoLiveState | null) =>
  live?.state === 'live' || live?.busy ? sessionOf(live.patchedTo) : null;

const sessionOf = (revision: string | null | undefined) => parseRevision(revision)?.session ?? null;

/** Calls `onChange` when the file on disk has changed. */
function followFile(src: string, onChange: () => void): Stop {
  const versionOf = (state: EditorTabsData) => state.fileVersion[pathKey(src)] ?? 0;
  return EditorTabsStore.subscribe((next, before) => {
    if (versionOf(next) !== versionOf(before)) onChange();
  });
}
