import { existsSync } from 'node:fs';
import { basename } from 'node:path';
import { type BridgeRequest, Refusal } from '../../frame/bridge';
import { itemsOf, numberOf, textOf } from '../../frame/values';
import type { Document } from '../Document';
import { saveDocumentFile } from '../documentFile';
import type { Revit } from '../Revit';
import { reopened, seedDocument } from '../seed';
import { documentIn, type Route, read, write } from './route';

/** Returns the active view in the form of Revit's API. */
function activeView({ front }: Revit) {
  const view = front?.views().find(({ id }) => id === front.activeView);
  if (!view) return null;
  return { id: view.id, name: view.name, type: view.shape.type, level_id: view.level };
}

const seconds = (time: number | null): number | null => (time === null ? null : time / 1000);

const listed = (revit: Revit) =>
  revit.documents.map((document) => ({
    path: document.path,
    title: document.title,
    active: document === revit.front,
    serial: document.serial,
    revision: document.revision,
    is_workshared: document.isWorkshared,
    saved_at: seconds(document.savedAt),
    synced_at: seconds(document.syncedAt),
  }));

export function openDocument(revit: Revit, path: string): Document {
  const open = revit.documents.find((document) => document.path.toLowerCase() === path.toLowerCase());
  if (open) {
    revit.show(open);
    return open;
  }
  if (!existsSync(path)) throw new Refusal(404, 'file_not_found', `There is no file ${path}`);
  const title = basename(path).replace(/\.[^.]+$/, '');
  const saved = revit.saved.get(path.toLowerCase());
  const document = saved
    ? reopened(path, title, revit.nextSerial(), saved)
    : seedDocument(path, title, revit.nextSerial());
  revit.show(document);
  revit.notify('doc-opened', document);
  return document;
}

export function saveDocument(revit: Revit, document: Document, isSync: boolean): void {
  saveDocumentFile(document.path);
  document.savedAt = Date.now();
  document.saves += 1;
  document.isModified = false;
  document.savedCounter = document.counter;
  if (isSync) document.syncedAt = document.savedAt;
  revit.saved.set(document.path.toLowerCase(), document.content());
  revit.notify(isSync ? 'doc-synced' : 'doc-saved', document);
}

/** Changes the active view and notifies subscribers. */
export function activateView(revit: Revit, document: Document, view: number): void {
  if (!document.views().some(({ id }) => id === view)) {
    throw new Refusal(404, 'not_found', `There is no view ${view}`);
  }
  document.activeView = view;
  revit.notify('view-activated', document, { view: activeView(revit) });
}

function inFront(revit: Revit, request: BridgeRequest): Document {
  const document = documentIn(revit, request);
  if (document === revit.front) return document;
  if (request.body.activate_document !== true) {
    throw new Refusal(409, 'document_not_active', `Revit shows ${revit.front?.title ?? 'nothing'}`);
  }
  revit.show(document);
  return document;
}

export const programRoutes: Readonly<Record<string, Route>> = {
  status: {
    method: 'GET',
    isAlwaysFree: true,
    answer: (revit) => ({
      bridge: { session: revit.session, implemented_phase: revit.phase },
      revit: { pid: process.pid, version: '2025' },
      modal: { open: revit.dialog !== null, title: revit.dialog },
      api: {
        running_for_s: revit.isBusy ? (Date.now() - revit.busyFrom) / 1000 : 0,
        inflight: revit.isBusy ? 1 : 0,
        served_age_s: 0,
      },
      active_view: activeView(revit),
      documents: listed(revit),
    }),
  },
  documents: read((revit) => ({ documents: listed(revit) })),
  revision: read((revit, request) => {
    const { serial, path, revision, counter, session } = documentIn(revit, request);
    return { revision, counter, session, document: { serial, path } };
  }),
  open: write((revit, { body }) => {
    const { path, serial, title } = openDocument(revit, textOf(body.path));
    return { document: { path, serial, title } };
  }),
  reload: write(() => ({ reloaded: true })),
  save: write((revit, request) => {
    const document = documentIn(revit, request);
    const isSync = request.body.sync === true && document.isWorkshared;
    saveDocument(revit, document, isSync);
    return { saved: true, synced: isSync, revision: document.revision };
  }),
  activate_view: write((revit, request) => {
    const document = inFront(revit, request);
    const { view, id = view } = request.body;
    activateView(revit, document, numberOf(id, -1));
    return { ok: true };
  }),
  select: write((revit, request) => {
    const document = inFront(revit, request);
    const { ids, element_ids: others = ids } = request.body;
    const selection = itemsOf(others).map(Number);
    document.selection = selection.filter((id) => document.elements.has(id));
    return { ok: true, selected: document.selection.length };
  }),
  'notify/subscribe': read((revit, request) => {
    const { host, port, path, events, ttl_s } = request.body;
    const isHere = host === undefined || host === '127.0.0.1' || host === 'localhost';
    if (!isHere || numberOf(port) < 1)
      throw new Refusal(400, 'bad_request', 'Events go to this machine alone');
    const named = request.body.document;
    const document = named === undefined || named === null ? null : documentIn(revit, request);
    const subscriber_id = revit.subscribe({
      host: '127.0.0.1',
      port: numberOf(port),
      path: textOf(path, '/'),
      document,
      events: itemsOf(events).map(String),
      until: Date.now() + numberOf(ttl_s, 3600) * 1000,
    });
    return { subscriber_id };
  }, 'POST'),
  'notify/unsubscribe': read((revit, { body }) => {
    const { subscriber_id: id, port, path } = body;
    revit.unsubscribe(typeof id === 'string' ? id : { port: numberOf(port), path: textOf(path) });
    return { ok: true };
  }, 'POST'),
};
