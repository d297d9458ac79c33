import { canTakePatch, covers, parseRevision, sessionOf } from '../../../../shared/cad/revision';
import type { RhinoEvent, RhinoLiveState, RhinoPatch } from '../../../../shared/cad/rhino/link';
import { Owner, type Stop } from '../../../../shared/lifecycle';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import { pathKey } from '../../../app/folders/pathKey';
import { type EditorTabsData, EditorTabsStore } from '../../../app/tabs/EditorTabsStore';
import { eventsOf } from '../../kit/eventsOf';
import { keepCurrent } from '../../kit/keepCurrent';
import type { RhinoDocState, RhinoDocStore, RhinoSnapFinder } from '../editorTypes';
import type { DrawnModel } from '../scene/DrawnModel';
import { recoloredObjects } from '../store/recoloredObjects';
import { followModel3d } from './followModel3d';
import { Model3d } from './Model3d';

/** Number of output lines of a finished Rhino command that the history shows. */
const OUTPUT_LINES = 6;

export interface FollowedDocument extends Pick<Model3d, 'load'> {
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
  const model = new Model3d(store, onDrawn);
  let reading: AbortController | null = null;
  /** Patches that arrived while the document was being read. The result may or may not contain them. */
  let newPatches: RhinoPatch[] = [];
  /**
   * Session for which the document was last read. Further attempts for the same session show no loading
   * state.
   */
  let lastReadSession: string | null = null;

  const reload = () => void read({ force: true });
  const model3d = followModel3d(store, model, {
    isReading: () => reading !== null,
    update: () => void read({ isQuiet: true }),
    reload,
  });

  const current = keepCurrent({
    isStale: () => areRecordsStale(state()) || model.isStale,
    mayRead: () => reading === null,
    goal: () => sessionIn(state().live),
    read() {
      const goal = sessionIn(state().live);
      // Later reads for the same session only update what is shown, so they run in the background.
      const isKnown = goal === lastReadSession || goal === model.session;
      const isQuiet = isKnown && !model.isInOtherUnit;
      lastReadSession = goal;
      return read({ isQuiet });
    },
  });

  /** Reads whatever is outdated, or everything with `force`. */
  async function read({ force = false, isQuiet = false } = {}): Promise<void> {
    stopReading();
    const controller = new AbortController();
    const { signal } = controller;
    reading = controller;
    if (!isQuiet) {
      model.showPreparing();
      state().setError(null);
    }
    // An aborted read must not wait for the core.
    const aborted = new Promise((resolve) => signal.addEventListener('abort', resolve));
    await Promise.race([readOutdated(signal, { force, isQuiet }), aborted]);
    if (signal.aborted) return;
    reading = null;
    model3d.patchIfDue();
    current.check();
  }

  /** Reads the records, then the 3D model, which is shown even if the records can't be read. */
  async function readOutdated(
    signal: AbortSignal,
    options: { readonly force: boolean; readonly isQuiet: boolean },
  ): Promise<void> {
    const isWhole = options.force || !model.drawn;
    if (isWhole || areRecordsStale(state())) await readRecords(signal);
    if (signal.aborted) return;
    if (isWhole || model.isStale) {
      await model.read(signal, options);
      return;
    }
    model.showDrawn();
    if (!areRecordsStale(state())) model.setWarning(null);
    // If patches of the records were missed, those of the 3D model were missed as well.
    model3d.noteMissed();
  }

  async function readRecords(signal: AbortSignal): Promise<void> {
    newPatches = [];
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
      for (const patch of newPatches) if (canTakePatch(revision, patch.reach)) applyPatch(patch);
    } else if (model.drawn) model.setWarning(`The model shown may be out of date. ${answer.message}`);
    else state().setError(answer.message);
  }

  function stopReading(): void {
    if (!reading) return;
    reading.abort();
    reading = null;
    model.showDrawn();
    // Otherwise the next request would join this preparation, which may produce an outdated model.
    models.cancelPrepare(src).catch(() => {});
  }

  function applyPatch(patch: RhinoPatch): void {
    const recolored = patch.catalog ? recoloredObjects(state(), patch.catalog) : [];
    if (recolored.length > 0) model.noteRecolored(patch.reach.to);
    state().applyPatch({ ...patch, objects: [...recolored, ...patch.objects] });
  }

  function takeLive(live: RhinoLiveState): void {
    const before = state().live;
    state().setLive(live);
    // The document has been opened or closed in Rhino, so the running read uses an outdated source.
    if (reading && before && sessionIn(before) !== sessionIn(live)) {
      stopReading();
      if (!model.drawn) void read();
    }
    current.check();
  }

  function takePatch(patch: RhinoPatch): void {
    if (reading) newPatches.push(patch);
    snaps.forget([...patch.objects.map(({ id }) => id), ...patch.removed]);
    applyPatch(patch);
    current.check();
    if (patch.has3d) model3d.patchSoon();
  }

  /**
   * Reads the document as soon as Rhino reports its changes. If it were read earlier, a change in the meantime
   * would go unreported, and the whole document would have to be read again.
   */
  async function begin(): Promise<void> {
    // Without a connection, the tab shows the saved file.
    const live = await models.watchRhino(src).catch(() => null);
    if (owner.ended) return;
    if (!reading && !model.drawn) void read();
    if (live) takeLive(live);
  }

  const ours = eventsOf(src);
  owner.own(() => model.dispose());
  owner.own(() => reading?.abort());
  owner.own(model3d.end);
  owner.own(() => void models.unwatchRhino(src));
  owner.own(models.onRhinoLive(ours(takeLive)));
  owner.own(models.onRhinoPatch(ours(takePatch)));
  owner.own(models.onRhinoCommand(ours(({ command }) => state().setCommand(command))));
  owner.own(
    models.onRhinoCommandFinished(
      ours(({ output }) => {
        for (const line of output.slice(-OUTPUT_LINES)) state().log(line);
      }),
    ),
  );
  owner.own(
    models.onRhinoEvent(
      ours((event) => {
        if (event.kind === 'change' && event.source !== 'editor') state().log(changeText(event));
      }),
    ),
  );
  owner.own(followFile(src, () => state().live?.state !== 'live' && reload()));
  owner.own(current.end);
  void begin();
  return { load: model.load, drawn: () => model.drawn, reload, end: owner.end };
}

/**
 * Whether the records are outdated: they lack a change that no patch will deliver, or contain unsaved changes of
 * a document that Rhino has closed.
 */
function areRecordsStale({ live, revision }: Pick<RhinoDocState, 'live' | 'revision'>): boolean {
  if (live?.state === 'live')
    return parseRevision(live.patchedTo) !== null && !covers(revision, live.patchedTo);
  return live !== null && !live.busy && revision !== null && revision !== live.savedTo;
}

/** Returns the session in which Rhino has the document open, as far as it is known, or null. */
const sessionIn = (live: RhinoLiveState | null) =>
  live?.state === 'live' || live?.busy ? sessionOf(live.patchedTo) : null;

/** Describes a change that was made in Rhino or by the agent. */
function changeText({ source, label, count }: RhinoEvent): string {
  const objects = count === 1 ? '1 object' : `${count.toLocaleString()} objects`;
  // Without objects, a layer or another setting has changed.
  const what = count === 0 ? 'the document' : objects;
  return `${source === 'agent' ? 'Dolva' : 'Rhino'} changed ${what}${label ? ` (${label})` : ''}`;
}

/** Calls `onChange` when the file on disk has changed. */
function followFile(src: string, onChange: () => void): Stop {
  const versionOf = (state: EditorTabsData) => state.fileVersion[pathKey(src)] ?? 0;
  return EditorTabsStore.subscribe((next, before) => {
    if (versionOf(next) !== versionOf(before)) onChange();
  });
}
