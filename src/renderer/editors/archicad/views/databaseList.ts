import { VIEW_DATABASE_TYPES, viewDatabasesIn } from '../../../../shared/cad/archicad/answers/viewDatabases';
import { guidOf } from '../../../../shared/cad/archicad/guids';
import type { ViewDatabase } from '../../../../shared/cad/plan';
import { Owner, type Stop } from '../../../../shared/lifecycle';
import { filledText, recordsOf } from '../../../../shared/read';
import { readArchicad } from '../archicadReads';
import type { ArchicadEditorStore } from '../editorTypes';
import { activeDatabaseId, isSending } from '../store/readers';

const LIST_EVERY_MS = 5000;
const WORKSHEET_EVERY_MS = 2000;
const TYPES_AT_ONCE = 500;

type Databases = readonly ViewDatabase[];

export interface DatabaseListOptions {
  /** Whether the editor is visible. Archicad is not queried otherwise. */
  isShown(): boolean;
  onChanged(): void;
  /** Called after every response, even if nothing has changed. */
  onAnswered(): void;
}

/**
 * Keeps the project's list of views up to date, and detects when the active worksheet changes in Archicad.
 */
export function followDatabases(store: ArchicadEditorStore, options: DatabaseListOptions): Stop {
  const state = () => store.getState();
  const { src } = state();
  const owner = new Owner(`views of ${src}`);
  const isLive = () => state().live?.state === 'live';
  let latestRequest = 0;

  async function refresh(): Promise<void> {
    const requestNumber = ++latestRequest;
    const answer = await readArchicad(src, 'GetDatabases', { types: VIEW_DATABASE_TYPES });
    if (owner.ended || !answer || !('databases' in answer)) return;
    options.onAnswered();
    const { plan } = state();
    if (requestNumber !== latestRequest || !plan) return;
    const before = plan.databases ?? [];
    const list = viewDatabasesIn(answer);
    if (contentOf(list) === contentOf(before)) return;
    state().setDatabaseList(list);
    options.onChanged();
  }

  /** The worksheet that was last checked, with its content at that time. */
  let lastChecked: { readonly databaseId: string; readonly content: string } | null = null;
  const isSettled = () => !document.hidden && !isSending(state());

  async function checkWorksheet(): Promise<void> {
    const databaseId = activeDatabaseId(state());
    if (databaseId !== lastChecked?.databaseId) lastChecked = null;
    if (databaseId === null || !isSettled()) return;
    const content = await worksheetContent(src, databaseId);
    if (content === null || owner.ended || databaseId !== activeDatabaseId(state())) return;
    if (lastChecked && lastChecked.content !== content) {
      if (!isSettled()) return;
      state().staleDatabase(databaseId);
    }
    lastChecked = { databaseId, content };
  }

  /** Runs a task repeatedly, with a pause after each run. */
  function repeat(everyMs: number, work: () => Promise<void>): void {
    let timer: ReturnType<typeof setTimeout>;
    const next = async () => {
      if (isLive() && options.isShown()) await work();
      if (!owner.ended) timer = setTimeout(next, everyMs);
    };
    timer = setTimeout(next, everyMs);
    owner.own(() => clearTimeout(timer));
  }

  repeat(LIST_EVERY_MS, refresh);
  repeat(WORKSHEET_EVERY_MS, checkWorksheet);
  owner.own(
    store.subscribe((now, before) => {
      if (now.live?.state !== 'live') lastChecked = null;
      const isNew = now.phase === 'ready' && (before.phase !== 'ready' || before.live?.state !== 'live');
      if (isLive() && (isNew || now.navRevision !== before.navRevision)) void refresh();
    }),
  );
  return owner.end;
}

type Entries = ReturnType<typeof recordsOf>;

/** Returns a key for the views of a list, regardless of their order. */
const contentOf = (list: Databases): string =>
  list
    .map(({ databaseId, name, referenceId }) => JSON.stringify([databaseId, name, referenceId ?? '']))
    .sort()
    .join();

/** Returns a key that changes with every change of a worksheet, or null if Archicad does not respond. */
async function worksheetContent(path: string, databaseId: string): Promise<string | null> {
  const elements = await elementsOf(path, databaseId);
  if (!elements || elements.length === 0) return elements && '';
  const parameters = { elements, maxCount: elements.length };
  const answer = await readArchicad(path, 'GetModificationStampsOfElements', parameters);
  if (!answer || !('stamps' in answer)) return null;
  return recordsOf(answer.stamps)
    .map((stamp) => `${guidOf(stamp)}:${stamp.modiStamp}`)
    .sort()
    .join();
}

async function elementsOf(path: string, databaseId: string): Promise<Entries | null> {
  const databases = [{ databaseId: { guid: databaseId } }];
  const answer = await readArchicad(path, 'GetAllElements', { databases });
  return answer && 'elements' in answer ? recordsOf(answer.elements) : null;
}

/** Returns the number of elements of each type in a view, or null if Archicad does not respond. */
export async function countDatabaseElementTypes(
  path: string,
  databaseId: string,
): Promise<ReadonlyMap<string, number> | null> {
  const elements = await elementsOf(path, databaseId);
  if (!elements) return null;
  const counts = new Map<string, number>();
  for (let at = 0; at < elements.length; at += TYPES_AT_ONCE) {
    const parameters = { elements: elements.slice(at, at + TYPES_AT_ONCE), fields: ['type'] };
    const answer = await readArchicad(path, 'GetDetailsOfElements', parameters);
    if (!answer || !('detailsOfElements' in answer)) return null;
    for (const entry of recordsOf(answer.detailsOfElements)) {
      const type = filledText(entry.type);
      if (type !== undefined) counts.set(type, (counts.get(type) ?? 0) + 1);
    }
  }
  return counts;
}
