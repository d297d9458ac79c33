import { createStore } from 'zustand/vanilla';
import { canTakePatch, covers, parseRevision } from '../../../../shared/cad/revision';
import type {
  RhinoEvent,
  RhinoLiveState,
  RhinoPatch,
  RhinoSelectionEvent,
} from '../../../../shared/cad/rhino/link';
import { Owner, type Stop } from '../../../../shared/lifecycle';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import { pathKey } from '../../../app/folders/pathKey';
import { type EditorTabsData, EditorTabsStore } from '../../../app/tabs/EditorTabsStore';
import type { ReadonlyStore } from '../../../kit/readonlyStore';
import { isAbort } from '../../../models/aborted';
import { loadFile } from '../../../models/viewer/loadFile';
import type { ViewerLoadState } from '../../../models/viewer/ViewerLoadState';
import { keepCurrent } from '../../kit/keepCurrent';
import type { RhinoDocStore, RhinoSnapFinder } from '../editorTypes';
import { DrawnModel } from '../scene/DrawnModel';

/** Gathers a burst of changes into one patch of the 3D model. */
const PATCH_3D_MS = 120;
const PATCH_AGAIN_MS = 10_000;
const UNPATCHED = 'The 3D view lacks the last changes, since Rhino did not give them. Dolva keeps asking.';
/** Of what a command in Rhino has written. */
const OUTPUT_LINES = 6;

interface DocumentLoad {
  readonly state: ViewerLoadState<DrawnModel>;
  /** Why the 3D model is not as in Rhino. */
  readonly warning: string | null;
}

export interface FollowedDocument {
  readonly load: ReadonlyStore<DocumentLoad>;
  /** The last one stays until the next is there. */
  drawn(): DrawnModel | null;
  /** Reads everything again. */
  reload(): void;
  readonly end: Stop;
}

/** Reads the document of a tab and keeps it as Rhino has it, until the tab closes. `onDrawn` hears of every change in 3D. */
export function followDocument(
  store: RhinoDocStore,
  snaps: RhinoSnapFinder,
  onDrawn: () => void,
): FollowedDocument {
  const state = () => store.getState();
  const { src } = state();
  const owner = new Owner(`Rhino document ${src}`);
  const load = createStore<DocumentLoad>(() => ({ state: { phase: 'preparing' }, warning: null }));
  const setWarning = (warning: string | null) => load.setState({ warning });
  let drawn: DrawnModel | null = null;
  /** State of the document in Rhino that the 3D model was exported from; null for the model of the saved file. */
  let drawnFrom: string | null = null;
  /** Session for which everything was read last: another try is made without a word. */
  let readFor: string | null = null;
  let run: AbortController | null = null;
  /** Patches that arrive while the document is read, which may have them or not. */
  let meanwhile: RhinoPatch[] = [];
  let isPatching = false;
  let lacksPatch = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const current = keepCurrent({
    isBehind: () => areRecordsBehind() || isModelBehind(),
    mayRead: () => run === null,
    goal: () => sessionIn(state().live),
    read() {
      const goal = sessionIn(state().live);
      const isQuiet = goal === readFor;
      readFor = goal;
      return read({ isQuiet });
    },
  });

  /** Whether the records lack something that no patch will bring, or have what Rhino hasn't saved and has closed. */
  function areRecordsBehind(): boolean {
    const { live, revision } = state();
    if (live?.state === 'live')
      return parseRevision(live.patchedTo) !== null && !covers(revision, live.patchedTo);
    return live !== null && revision !== null && revision !== live.savedTo;
  }

  /** Rhino patches the model by itself, but only that of its own session. */
  const isModelBehind = () => sessionOf(drawnFrom) !== sessionOf(state().revision);

  async function readPackage(signal: AbortSignal): Promise<void> {
    meanwhile = [];
    const answer = await dolva.rhino.read(src).catch((error: unknown) => ({
      status: 'failed' as const,
      message: coreErrorMessage(error),
    }));
    if (signal.aborted) return;
    if (answer.status === 'ready') {
      const { revision } = answer.package;
      state().setPackage(answer.package);
      for (const patch of meanwhile) if (canTakePatch(revision, patch.reach)) state().applyPatch(patch);
    } else if (drawn) setWarning(`The model is shown as it was read last. ${answer.message}`);
    else state().setError(answer.message);
  }

  /** Keeps the model that is shown until there is a newer one. */
  async function readModel(signal: AbortSignal, force: boolean, isQuiet: boolean): Promise<void> {
    const tell = (next: ViewerLoadState<DrawnModel>) => {
      if (!signal.aborted) load.setState({ state: next });
    };
    let from: string | null = null;
    const end = await loadFile<DrawnModel>(
      src,
      {
        missingReader: (extension) => `No reader for .${extension} files`,
        refusalOf(_bytes, { revision = null, warning = '' }) {
          from = revision;
          // Rhino gives no model, and that of the saved file is shown already.
          const isShown = drawn !== null && drawnFrom === null && revision === null && warning !== '';
          return isShown ? { phase: 'error', error: warning } : null;
        },
        async show(model, { patches = [], warning = null }, build) {
          const next = await DrawnModel.build(model, patches, { ...build, signal });
          setWarning(warning);
          return next;
        },
      },
      { signal, tell: isQuiet ? () => {} : tell, force },
    );
    if (signal.aborted) {
      if (end.phase === 'ready') end.model.dispose();
    } else if (end.phase === 'ready') {
      const last = drawn;
      [drawn, drawnFrom] = [end.model, from];
      onDrawn();
      last?.dispose();
      tell(end);
    } else if (drawn) {
      const reason = end.phase === 'blocked' ? end.prepared.message : end.phase === 'error' && end.error;
      setWarning(reason || 'The 3D model could not be read.');
      tell({ phase: 'ready', model: drawn });
    } else tell(end);
  }

  /** Reads what is behind, or everything with `force`. What the core prepares is shown even without the records. */
  async function read({ force = false, isQuiet = false } = {}): Promise<void> {
    stopReading();
    const mine = new AbortController();
    const { signal } = mine;
    run = mine;
    const reading = (async () => {
      if (!isQuiet) {
        load.setState({ state: { phase: 'preparing' } });
        state().setError(null);
      }
      if (force || !drawn || areRecordsBehind()) await readPackage(signal);
      if (signal.aborted) return;
      if (force || !drawn || isModelBehind()) {
        await readModel(signal, force, isQuiet);
      } else {
        load.setState({ state: { phase: 'ready', model: drawn } });
        if (!areRecordsBehind()) setWarning(null);
        // Whoever missed a patch of the records has missed that of the model.
        lacksPatch = state().live?.state === 'live';
      }
    })();
    // Whoever stops it doesn't wait until the core has noticed.
    await Promise.race([reading, new Promise((resolve) => signal.addEventListener('abort', resolve))]);
    if (signal.aborted) return;
    run = null;
    if (lacksPatch) void patch3d();
    current.look();
  }

  function stopReading(): void {
    if (!run) return;
    run.abort();
    run = null;
    if (drawn) load.setState({ state: { phase: 'ready', model: drawn } });
    // Whoever asks next would get the same model, which may be that of before.
    dolva.models.cancelPrepare(src).catch(() => {});
  }

  const reload = () => void read({ force: true });

  async function patch3d(): Promise<void> {
    lacksPatch = true;
    // A new model may have it or not, so that has to be there first.
    if (isPatching || run) return;
    isPatching = true;
    try {
      while (lacksPatch && !run) {
        lacksPatch = false;
        const answer = await dolva.models.patchRhino3D(src);
        if (answer.status === 'rebuild') reload();
        else if (answer.status === 'failed') throw new Error(answer.message);
        else if (answer.status === 'ready') {
          await drawn?.patch(answer);
          onDrawn();
        }
        if (load.getState().warning === UNPATCHED) setWarning(null);
      }
    } catch (error) {
      if (!isAbort(error) && !owner.ended) {
        if (load.getState().warning !== UNPATCHED) {
          state().log(`The 3D view did not update: ${coreErrorMessage(error)}`, 'error');
        }
        setWarning(UNPATCHED);
        lacksPatch = true;
        clearTimeout(timer);
        timer = setTimeout(() => void patch3d(), PATCH_AGAIN_MS);
      }
    } finally {
      isPatching = false;
    }
  }

  function takeLive(live: RhinoLiveState): void {
    const before = state().live;
    state().setLive(live);
    // What is being read comes from where the document was open before.
    if (run && before && sessionIn(before) !== sessionIn(live)) {
      stopReading();
      if (!drawn) void read();
    }
    current.look();
  }

  function takePatch(patch: RhinoPatch): void {
    if (run) meanwhile.push(patch);
    snaps.forget([...patch.objects.map(({ id }) => id), ...patch.removed]);
    state().applyPatch(patch);
    current.look();
    if (!patch.has3d) return;
    clearTimeout(timer);
    timer = setTimeout(() => void patch3d(), PATCH_3D_MS);
  }

  function takeSelection({ ids, truncated }: RhinoSelectionEvent): void {
    const { selected } = state();
    // Of a large selection that was made here, only the beginning comes back.
    if (!truncated || ids.some((id) => !selected.has(id))) state().setSelected(ids);
  }

  function noteEvent({ kind, source, label, ids }: RhinoEvent): void {
    if (kind !== 'change' || source === 'editor') return;
    const objects = ids.length === 1 ? '1 object' : `${ids.length} objects`;
    state().log(`${source === 'agent' ? 'Dolva' : 'Rhino'} changed ${objects}${label ? ` (${label})` : ''}`);
  }

  const ours =
    <Event extends { readonly path: string }>(take: (event: Event) => void) =>
    (event: Event) => {
      if (event.path === src) take(event);
    };
  const { models } = dolva;
  owner.own(() => {
    run?.abort();
    drawn?.dispose();
    drawn = null;
  });
  owner.own(() => clearTimeout(timer));
  owner.own(() => void models.unwatchRhino(src));
  owner.own(models.onRhinoLive(ours(takeLive)));
  owner.own(models.onRhinoPatch(ours(takePatch)));
  owner.own(models.onRhinoSelection(ours(takeSelection)));
  owner.own(models.onRhinoCommand(ours(({ command }) => state().setCommand(command))));
  owner.own(
    models.onRhinoCommandFinished(
      ours(({ output }) => {
        for (const line of output.slice(-OUTPUT_LINES)) state().log(line);
      }),
    ),
  );
  owner.own(models.onRhinoEvent(ours(noteEvent)));
  models.watchRhino(src).then(
    (live) => {
      if (!owner.ended) takeLive(live);
    },
    // The tab then shows the saved file, which needs no link.
    () => {},
  );
  owner.own(followFile(src, () => state().tier === 'file' && reload()));
  owner.own(current.end);
  void read();
  return { load, drawn: () => drawn, reload, end: owner.end };
}

/** Null while the document isn't open in Rhino. */
const sessionIn = (live: RhinoLiveState | null) =>
  live?.state === 'live' ? sessionOf(live.patchedTo) : null;

const sessionOf = (revision: string | null | undefined) => parseRevision(revision)?.session ?? null;

/** Tells when the file on disk has another content. */
function followFile(src: string, onChange: () => void): Stop {
  const versionOf = (state: EditorTabsData) => state.fileVersion[pathKey(src)] ?? 0;
  return EditorTabsStore.subscribe((next, before) => {
    if (versionOf(next) !== versionOf(before)) onChange();
  });
}
