import { createHash } from 'node:crypto';
import { basename } from 'node:path';
import { Refusal } from '../../frame/bridge';
import { numberOf, textOf } from '../../frame/values';
import { type Document, placedElements } from '../Document';
import { batchesFor, indexDomains, versionOf } from '../modelIndex';
import { openDocument } from './program';
import { documentIn, type Route, read, write } from './route';

const revisionOf = ({ revision, counter, session, serial }: Document) => ({
  revision,
  counter,
  session,
  serial: String(serial),
});

/** Returns a GUID for the saved state of a document. It doesn't depend on the session. */
const versionGuid = ({ path, saves }: Document): string =>
  createHash('sha1').update(`${path.toLowerCase()} ${saves}`).digest('hex').slice(0, 32);

const docVersion = (document: Document) => ({
  guid: versionGuid(document),
  saves: document.saves,
  modified: document.isModified,
});

export const indexRoutes: Readonly<Record<string, Route>> = {
  'index/info': read((revit, request) => {
    const document = documentIn(revit, request);
    const { serial, title, path } = document;
    return {
      ...revisionOf(document),
      adapter_version: 1,
      domains: Object.keys(indexDomains),
      counts: Object.fromEntries(
        Object.entries(indexDomains).map(([name, { items }]) => [name, Math.max(1, items(document).length)]),
      ),
      document: { serial: String(serial), title, path },
      doc_version: docVersion(document),
    };
  }, 'POST'),
  'index/version': read((revit, request) => {
    const document = documentIn(revit, request);
    return { ...revisionOf(document), doc_version: docVersion(document) };
  }, 'POST'),
  'index/changed_since': read((revit, request) => {
    const document = documentIn(revit, request);
    // The simulator knows only the changes since the last save.
    if (request.body.guid !== versionGuid(document)) return { supported: false };
    const since = placedElements(document).filter(({ version }) => version > document.savedCounter);
    const added = new Set(
      document.sets.filter(({ counter }) => counter > document.savedCounter).flatMap((set) => set.added),
    );
    const ids = (isNew: boolean) =>
      since.filter(({ id }) => added.has(id) === isNew).map(({ id }) => String(id));
    return { supported: true, created: ids(true), modified: ids(false) };
  }, 'POST'),
  'index/page': read((revit, request) => {
    const document = documentIn(revit, request);
    const { domain: name, cursor, limit } = request.body;
    const domain = indexDomains[textOf(name)];
    if (!domain) throw new Refusal(400, 'bad_request', `There is no domain ${textOf(name)}`);
    const items = domain.items(document);
    const from = Number(textOf(cursor, '0'));
    const to = Math.min(items.length, from + numberOf(limit, 500));
    return {
      ...revisionOf(document),
      batch: domain.batch(document, items.slice(from, to)),
      next_cursor: to < items.length ? String(to) : null,
      progress: { done: Math.max(1, to), total: Math.max(1, items.length), stage: `Reading ${textOf(name)}` },
    };
  }, 'POST'),
  'index/ids': read((revit, request) => {
    const document = documentIn(revit, request);
    const { ids } = request.body;
    if (!Array.isArray(ids) || ids.length > 1000) {
      throw new Refusal(400, 'bad_request', 'ids must be a list of at most 1000');
    }
    return { ...revisionOf(document), batches: batchesFor(document, ids.map(String)) };
  }, 'POST'),
  'index/fingerprint': read((revit, request) => {
    const document = documentIn(revit, request);
    const elements = placedElements(document);
    const { cursor, limit } = request.body;
    const from = Number(textOf(cursor, '0'));
    const to = Math.min(elements.length, from + numberOf(limit, 20_000));
    return {
      ...revisionOf(document),
      rows: elements.slice(from, to).map((element) => [String(element.id), versionOf(element)]),
      next_cursor: to < elements.length ? String(to) : null,
      progress: { done: to, total: elements.length },
      doc_version: docVersion(document),
    };
  }, 'POST'),
  'index/changes': read((revit, request) => {
    const document = documentIn(revit, request);
    const { since, session } = request.query;
    const from = Number(since ?? 0);
    const sets = document.sets.filter(({ counter }) => counter > from);
    const isKept = from >= document.counter || sets[0]?.counter === from + 1;
    return {
      ...revisionOf(document),
      complete: isKept && (session === undefined || session === document.session),
      sets: sets.map(({ counter, revision, at, source, added, modified, deleted }) => ({
        counter,
        revision,
        at,
        source,
        added: added.map(String),
        modified: modified.map(String),
        deleted: deleted.map(String),
      })),
    };
  }),
  'index/open': write((revit, { body }) => {
    const path = textOf(body.path);
    const isOpen = revit.documents.some((document) => document.path.toLowerCase() === path.toLowerCase());
    const before = revit.front;
    const document = openDocument(revit, path);
    // The document is opened in the background, so the active document stays the same.
    revit.front = before;
    document.isBackground ||= !isOpen;
    return { background: !isOpen, serial: document.serial, title: basename(path) };
  }),
  'index/close': write((revit, { body }) => {
    const document = revit.documents.find(({ serial }) => String(serial) === String(body.serial));
    // Documents that the user has opened stay open.
    if (document?.isBackground) revit.close(document);
    return { closed: document?.isBackground === true };
  }),
};
