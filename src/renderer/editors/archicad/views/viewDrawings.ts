import { sessionOf } from '../../../../shared/cad/revision';
import { Owner, type Stop } from '../../../../shared/lifecycle';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import { keepCurrent } from '../../kit/keepCurrent';
import type { ArchicadEditorStore, DatabaseViewState } from '../editorTypes';
import { activeDatabaseId, activeView, isWorksheetView } from '../store/readers';

export interface ViewDrawings {
  /** Reads a drawing. With `rebuild`, Archicad draws the view again and brings its window to the front. */
  read(databaseId: string, rebuild?: boolean): Promise<void>;
  readonly end: Stop;
}

/** Reads the drawings of sections, worksheets and layouts when they are shown, and again after changes. */
export function followViewDrawings(store: ArchicadEditorStore): ViewDrawings {
  const state = () => store.getState();
  const { src } = state();
  const owner = new Owner(`view drawings of ${src}`);
  /** Drawings that are being read. The value is true if another read was requested in the meantime. */
  const running = new Map<string, boolean>();

  async function readOnce(databaseId: string, rebuild: boolean): Promise<DatabaseViewState> {
    const isWorksheet = state().openViews.some(
      (view) => isWorksheetView(view) && view.databaseId === databaseId,
    );
    const answer = await dolva.models
      .readArchicadView(src, databaseId, rebuild, isWorksheet)
      .catch((error: unknown) => ({ ok: false as const, message: coreErrorMessage(error) }));
    if (answer.ok) {
      return { status: 'ready', view: answer.view, ...(answer.warning && { message: answer.warning }) };
    }
    return { ...drawingOf(databaseId), status: 'error', message: answer.message };
  }

  /** Returns the last drawing, which stays until a new one has been read. */
  function drawingOf(databaseId: string): Pick<DatabaseViewState, 'view'> {
    const view = state().databases.get(databaseId)?.view;
    return view ? { view } : {};
  }

  async function read(databaseId: string, rebuild = false): Promise<void> {
    if (running.has(databaseId)) {
      running.set(databaseId, true);
      return;
    }
    running.set(databaseId, false);
    const drawing = drawingOf(databaseId);
    const status = drawing.view ? 'ready' : 'loading';
    state().setDatabase(databaseId, { ...drawing, status, isReading: true });
    const next = await readOnce(databaseId, rebuild);
    const isRequested = running.get(databaseId) === true;
    running.delete(databaseId);
    if (owner.ended) return;
    // The drawing may lack changes that were made while it was read. `current` then reads it again, with pauses in
    // between, because reading keeps Archicad busy.
    const { stale = false } = state().databases.get(databaseId) ?? {};
    state().setDatabase(databaseId, {
      ...next,
      isReading: isRequested,
      stale: stale && !isRequested,
    });
    if (isRequested) await read(databaseId, rebuild);
  }

  const shownDatabase = (): string | null => {
    const view = activeView(state());
    return view?.kind === 'database' ? view.databaseId : null;
  };
  const current = keepCurrent({
    isStale() {
      const databaseId = shownDatabase();
      if (databaseId === null) return false;
      const known = state().databases.get(databaseId);
      if (known?.isReading) return false;
      // A message means that the last attempt returned no new drawing.
      return !known || known.stale === true || known.message !== undefined;
    },
    // Without a connection, a view is read only once, to get the message that explains it.
    mayRead: () => state().live?.state === 'live' || !state().databases.has(shownDatabase() ?? ''),
    goal: () => `${shownDatabase()} ${sessionOf(state().live?.patchedTo)}`,
    read: () => read(shownDatabase() ?? ''),
  });
  owner.own(current.end);

  owner.own(
    store.subscribe((now, before) => {
      const worksheet = activeDatabaseId(now);
      const isNewWorksheet = worksheet !== activeDatabaseId(before);
      if (isNewWorksheet && now.selected.length > 0) now.setSelected([]);
      if (isNewWorksheet && worksheet !== null && !running.has(worksheet)) void read(worksheet);
      current.check();
    }),
  );
  return { read, end: owner.end };
}
