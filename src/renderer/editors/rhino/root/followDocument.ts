import { createStore } from 'zustand/vanilla';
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
import type { RhinoDocStore, RhinoSnapFinder } from '../editorTypes';
import { DrawnModel } from '../scene/DrawnModel';

/** Gathers a burst of changes into one patch of the 3D model. */
const PATCH_3D_MS = 120;
const PATCH_AGAIN_MS = 10_000;
const UNPATCHED = 'The 3D view lacks the last changes, since Rhino did not give them. Dolva keeps asking.';
/** Of what a command in Rhino has written. */
const OUTPUT_LINES = 6;

export interface FollowedDocument {
  readonly load: ReadonlyStore<{ readonly state: ViewerLoadState<DrawnModel> }>;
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
  const load = createStore<{ readonly state: ViewerLoadState<DrawnModel> }>(() => ({
    state: { phase: 'preparing' },
  }));
  let drawn: DrawnModel | null = null;
  let run: AbortController | null = null;
  /** What changes while the document is read, which may be in it or not. */
  let meanwhile: RhinoPatch[] | null = null;
  /** Where the records were read from. */
  let source: 'live' | 'file' | null = null;
  /** The session of Rhino for which that was done once: it may give the saved file again. */
  let caughtUpWith: string | null = null;
  let isPatching = false;
  let lacksPatch = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  /** Answers where the records came from; null when there are none, which the tab then tells. */
  async function readPackage(signal: AbortSignal): Promise<'live' | 'file' | null> {
    meanwhile = [];
    const answer = await dolva.rhino.read(src).catch((error: unknown) => ({
      status: 'failed' as const,
      message: coreErrorMessage(error),
    }));
    const missed = meanwhile ?? [];
    if (signal.aborted) return null;
    meanwhile = null;
    if (answer.status === 'failed') {
      state().setError(answer.message);
      return null;
    }
    const { tier, catalog } = answer.package;
    state().setPackage(answer.package);
    for (const patch of missed) if (patch.counter > catalog.counter) state().applyPatch(patch);
    return tier;
  }

  /** What the core prepares is shown even where the records could not be read. */
  async function read(force: boolean): Promise<void> {
    if (run) {
      run.abort();
      // Whoever asks meanwhile would get the same model, which may be that of before.
      dolva.models.cancelPrepare(src).catch(() => {});
    }
    const mine = new AbortController();
    const { signal } = mine;
    run = mine;
    const tell = (next: ViewerLoadState<DrawnModel>) => {
      if (!signal.aborted) load.setState({ state: next });
    };
    tell({ phase: 'preparing' });
    state().setError(null);
    const tier = await readPackage(signal);
    if (signal.aborted) return;
    source = tier;
    const end = await loadFile<DrawnModel>(
      src,
      {
        missingReader: (extension) => `No reader for .${extension} files`,
        refusalOf: () => null,
        async show(model, { patches = [], warning = null }, build) {
          const next = await DrawnModel.build(model, patches, { ...build, signal });
          state().setWarning(warning);
          return next;
        },
      },
      { signal, tell, force },
    );
    if (signal.aborted) {
      if (end.phase === 'ready') end.model.dispose();
      return;
    }
    run = null;
    if (end.phase === 'ready') {
      const last = drawn;
      drawn = end.model;
      onDrawn();
      last?.dispose();
    }
    tell(end);
    if (lacksPatch) void patch3d();
    catchUp();
  }

  /** Rhino may have opened the document just after it was read from the file. */
  function catchUp(): void {
    const { live } = state();
    if (run || source !== 'file' || live?.state !== 'live' || live.session === caughtUpWith) return;
    caughtUpWith = live.session;
    reload();
  }

  function reload(): void {
    void read(true);
  }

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
        if (state().warning === UNPATCHED) state().setWarning(null);
      }
    } catch (error) {
      if (!isAbort(error) && !owner.ended) {
        if (state().warning !== UNPATCHED) {
          state().log(`The 3D view did not update: ${coreErrorMessage(error)}`, 'error');
        }
        state().setWarning(UNPATCHED);
        lacksPatch = true;
        clearTimeout(timer);
        timer = setTimeout(() => void patch3d(), PATCH_AGAIN_MS);
      }
    } finally {
      isPatching = false;
    }
  }

  function takeLive(live: RhinoLiveState): void {
    const last = state().live;
    state().setLive(live);
    if (live.state === 'live') {
      if (last?.state !== 'live') reload();
    } else if (last?.state === 'live' && last.modified) {
      // What Rhino has not saved is gone, and the saved file is what the tab now says it shows.
      reload();
    }
  }

  function takePatch(patch: RhinoPatch): void {
    if (patch.reload) {
      reload();
      return;
    }
    meanwhile?.push(patch);
    snaps.forget([...patch.objects.map(({ id }) => id), ...patch.removed]);
    state().applyPatch(patch);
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
    // What is loading now comes from there already, as a rule.
    (live) => {
      if (owner.ended) return;
      state().setLive(live);
      catchUp();
    },
    // The tab then shows the saved file, which needs no link.
    () => {},
  );
  owner.own(followFile(src, () => state().tier === 'file' && reload()));
  void read(false);
  return { load, drawn: () => drawn, reload, end: owner.end };
}

/** Tells when the file on disk has another content. */
function followFile(src: string, onChange: () => void): Stop {
  const versionOf = (state: EditorTabsData) => state.fileVersion[pathKey(src)] ?? 0;
  return EditorTabsStore.subscribe((next, before) => {
    if (versionOf(next) !== versionOf(before)) onChange();
  });
}
