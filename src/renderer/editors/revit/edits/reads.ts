import { isRecord } from '../../../../shared/isRecord';
import { recordsOf } from '../../../../shared/read';
import type {
  RevitDocStore,
  RevitEditsController,
  RevitNamed,
  RevitParameters,
  RevitTypeRecord,
} from '../editorTypes';
import { readRevit, readRevitCatalog, readRevitDetails, readRevitTypes } from '../revitReads';
import { buildRevitLookupBatch } from './batches';
import type { EditDesk } from './desk';
import { revitStatusMessage } from './messages';
import { ResponseCache } from './ResponseCache';

export type ElementReads = Pick<
  RevitEditsController,
  | ('refreshDetails' | 'readParameters' | 'lookup' | 'loadTypes' | 'loadPlaceableTypes')
  | ('revisions' | 'syncLevels' | 'viewPhase')
>;

type Fields = Readonly<Record<string, unknown>>;

const TYPES_AT_ONCE = 4;

/** Reads data for palettes and tools that the plan doesn't include. */
export function createElementReads(desk: EditDesk): ElementReads {
  const { store, src, canEdit, send } = desk;
  const state = () => store.getState();
  const named = new ResponseCache<readonly RevitNamed[]>(desk);
  const revisions = new ResponseCache<readonly RevisionRecord[]>(desk);
  const types = new ResponseCache<readonly RevitTypeRecord[]>(desk);
  const phases = new ResponseCache<RevitNamed | null>(desk);

  const readTypes = (query: Fields) => readRevitTypes(src, query);

  const reads: ElementReads = {
    async refreshDetails(ids) {
      if (ids.length === 0 || !canEdit) return false;
      const read = await readRevitDetails(src, ids).catch(() => null);
      if (!read) return false;
      // Elements missing from the response no longer exist in Revit.
      const records = new Map(ids.map((id) => [id, read.elements.get(id) ?? null] as const));
      state().setDetails(records, read.revision);
      return true;
    },
    async readParameters(ids, keys) {
      if (ids.length === 0 || !canEdit) return new Map();
      const read = await readRevitDetails(src, ids, keys).catch(() => null);
      return new Map(
        [...(read?.elements ?? [])].map(
          ([id, { type_parameters, parameters }]): [string, RevitParameters] => [
            id,
            { ...type_parameters, ...parameters },
          ],
        ),
      );
    },
    lookup: (what, category) =>
      named.of([what, category].join(':'), async () => {
        const result = await send(buildRevitLookupBatch(what, category));
        if (result.status !== 'ok') throw new Error(revitStatusMessage(result, `Look up ${what}`));
        return recordsOf(result.result.results?.[0]?.result?.items).flatMap(({ id, name }) =>
          typeof id === 'number' ? [{ id, name: String(name ?? id) }] : [],
        );
      }),
    loadTypes: (key) =>
      types.of(key, () =>
        readTypes(key.startsWith('class:') ? { class: key.slice('class:'.length) } : { category: key }),
      ),
    loadPlaceableTypes(keys) {
      const wanted = [...new Set(keys)].sort();
      const [only] = wanted;
      if (only === undefined) return Promise.resolve([]);
      if (wanted.length === 1) return reads.loadTypes(only);
      return types.of(`*${wanted.join(',')}`, async () => {
        const together = await readTypes({ categories: wanted.join(',') }).catch(() => []);
        if (together.length > 0) return together;
        // Older bridges accept only one category per request.
        const results: PromiseSettledResult<readonly RevitTypeRecord[]>[] = [];
        for (let from = 0; from < wanted.length; from += TYPES_AT_ONCE) {
          const batch = wanted.slice(from, from + TYPES_AT_ONCE);
          results.push(...(await Promise.allSettled(batch.map(reads.loadTypes))));
        }
        const found = results.flatMap((answer) => (answer.status === 'fulfilled' ? answer.value : []));
        const failure = results.find((answer) => answer.status === 'rejected');
        // An empty list would be wrong here: the failed category may have types.
        if (found.length === 0 && failure) throw failure.reason;
        return found;
      });
    },
    async viewPhase(viewId) {
      if (!canEdit) return null;
      const id = String(viewId);
      return phases.of(id, async () => {
        const { elements } = await readRevitDetails(src, [id], ['VIEW_PHASE']);
        const { value, display } = elements.get(id)?.parameters.VIEW_PHASE ?? {};
        return typeof value === 'number' && value > 0 ? { id: value, name: display ?? '' } : null;
      });
    },
    revisions: () => revisions.of('', () => readRevisions(src)),
    syncLevels: createLevelSync(store),
  };
  return reads;
}

type RevisionRecord = Awaited<ReturnType<RevitEditsController['revisions']>>[number];

const SEQUENCE = 'PROJECT_REVISION_SEQUENCE_NUM';
const NUMBER = 'PROJECT_REVISION_REVISION_NUM';
const DESCRIPTION = 'PROJECT_REVISION_REVISION_DESCRIPTION';

async function readRevisions(src: string): Promise<readonly RevisionRecord[]> {
  const body = {
    class: 'Revision',
    fields: ['identity'],
    limit: 200,
    parameters: [SEQUENCE, DESCRIPTION, NUMBER],
  };
  const { elements } = await readRevit(src, 'elements/query', { body });
  return recordsOf(elements)
    .flatMap(({ id, name, parameters }) => {
      if (typeof id !== 'number') return [];
      const values = isRecord(parameters) ? parameters : {};
      const parameter = (key: string) => (isRecord(values[key]) ? values[key] : {});
      const { value } = parameter(SEQUENCE);
      const sequence = typeof value === 'number' ? value : null;
      const texts = [parameter(NUMBER).display, parameter(DESCRIPTION).value || name];
      const shown = texts.filter((text) => typeof text === 'string' && text !== '');
      return [{ id, sequence, name: [`Seq. ${sequence ?? '?'}`, ...shown].join(' - ') }];
    })
    .sort((a, b) => (a.sequence ?? 0) - (b.sequence ?? 0));
}

/** Adds new levels from Revit to the plan, and updates the lists of levels and views. */
function createLevelSync(store: RevitDocStore): () => Promise<void> {
  const { src } = store.getState();
  let latestRequest = 0;
  return async () => {
    latestRequest++;
    const request = latestRequest;
    const synced = await dolva.models.syncRevitLevels(src).catch(() => null);
    if (request !== latestRequest) return;
    if (synced?.stories) {
      const progress = { level: '', done: 1, total: 1 };
      const patch = {
        path: src,
        elements: [],
        removed: [],
        revision: null,
        stories: synced.stories,
        progress,
      };
      store.getState().applyPatch(patch);
    }
    const catalog = await readRevitCatalog(src, ['levels', 'views']);
    if (request === latestRequest) store.getState().setCatalog(catalog);
  };
}
