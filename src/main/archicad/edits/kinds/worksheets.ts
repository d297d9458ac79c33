import { randomUUID } from 'node:crypto';
import type { ArchicadOp, CreatedType } from '../../../../shared/cad/archicad/operations';
import { isRecord } from '../../../../shared/isRecord';
import { itemsOf, recordsOf, textOr } from '../../../../shared/read';
import { ArchicadBridgeError, elementGuids, elementsOf } from '../../bridge';
import { askInBatches } from '../../plan/client';
import { elementId, errorMessage, madeGuid, perIdOutcome } from '../replies';
import { undoneBy } from '../undo/inverses';
import { readDatabaseElements } from '../undo/undoLosses';
import { restorePendingWindow } from '../windows';
import { referenceIdRefusal } from './createElements';
import { deleteCreatedItems } from './navigator';
import type { EditedArchicad, OperationKinds, OpResult } from './operationKind';
import { isCopied, type WorksheetCopy, type WorksheetElement, worksheetCopyItem } from './worksheetItems';

const AT_ONCE = 200;

/** Types that can have arrowheads or categories. Only a favorite transfers these. */
const WITH_CATEGORY = ['Line', 'Arc', 'Circle', 'PolyLine', 'Spline', 'Hatch'];

/** Operations on worksheets, which are drawings separate from the model. */
export const worksheets = {
  'ac.worksheet.create': {
    async run(archicad, op) {
      const refusal = await referenceIdRefusal(archicad, [op.referenceId]);
      if (refusal !== null) return notMade(op, refusal);
      const { item, message } = await createWorksheet(archicad, op);
      return item ? { createdNavigatorItems: [item] } : notMade(op, message);
    },
    inverse: undoneBy((_op, result) => deleteCreatedWorksheets(result)),
  },
  'ac.worksheet.duplicate': {
    run: duplicateWorksheet,
    inverse: undoneBy((_op, result) => deleteCreatedWorksheets(result)),
  },
} satisfies Partial<OperationKinds>;

const deleteCreatedWorksheets = (result: OpResult): readonly ArchicadOp[] =>
  deleteCreatedItems(result).map((op) => ({ ...op, contents: result.copiedElements }));

type NewWorksheet = Pick<ArchicadOp<'ac.worksheet.create'>, 'name' | 'referenceId'>;

const notMade = ({ referenceId }: NewWorksheet, message: string): Partial<OpResult> => ({
  failed: [{ id: `new:${referenceId}`, message }],
});

async function createWorksheet(archicad: EditedArchicad, { name, referenceId }: NewWorksheet) {
  const reply = await archicad.tapir('CreateWorksheets', { worksheetsData: [{ name, referenceId }] });
  const [entry] = itemsOf(reply.databases);
  return {
    item: madeGuid(entry, 'navigatorItemId'),
    database: madeGuid(entry, 'databaseId'),
    message: errorMessage(entry, 'Archicad did not create the worksheet'),
  };
}

/** Creates a new worksheet and recreates each element in it, because Archicad can't copy worksheets. */
async function duplicateWorksheet(
  archicad: EditedArchicad,
  op: ArchicadOp<'ac.worksheet.duplicate'>,
): Promise<Partial<OpResult>> {
  const refusal = await referenceIdRefusal(archicad, [op.referenceId]);
  if (refusal !== null) return notMade(op, refusal);
  const tag = randomUUID().slice(0, 8);
  const source = await archicad.inWorksheet(op.sourceId, async (worksheet) => {
    const elements = await readWorksheetElements(worksheet, op.sourceId);
    const copies = elements?.flatMap((element) => worksheetCopyItem(element) ?? []) ?? [];
    const favorites = await makeTemporaryFavorites(worksheet, copies, tag);
    return { elements, copies, favorites };
  });
  const { elements, copies, favorites } = source;
  if (!elements) {
    const message = 'Archicad did not bring up this worksheet, so nothing was copied.';
    return { failed: [{ id: op.sourceId, message }] };
  }
  try {
    const { item, database, message } = await createWorksheet(archicad, op);
    if (!item) return notMade(op, message);
    const warnings = await fillWorksheet(archicad, item, database, copies, favorites);
    return {
      createdNavigatorItems: [item],
      copiedElements: database === null ? [] : await readDatabaseElements(archicad, [database]),
      warnings: [...warnings, ...sourceWarnings(elements, copies, favorites)],
    };
  } finally {
    // Includes favorites that were created although the response was lost.
    const names = copies.map((_, index) => favoriteName(tag, index));
    await deleteFavoritesInChunks(archicad, names);
  }
}

/** Copies the elements into the new worksheet, which is deleted if that fails. */
async function fillWorksheet(
  archicad: EditedArchicad,
  item: string,
  database: string | null,
  copies: readonly WorksheetCopy[],
  favorites: ReadonlyMap<string, string>,
): Promise<readonly string[]> {
  try {
    if (database === null) {
      const reason = 'Archicad did not say which worksheet it made, so nothing was copied.';
      throw new ArchicadBridgeError('command_failed', 'CreateWorksheets', reason);
    }
    if (copies.length === 0) return [];
    return await archicad.inWorksheet(database, (worksheet) =>
      createWorksheetCopies(worksheet, copies, favorites),
    );
  } catch (error) {
    // The new worksheet may still be the active window.
    await restorePendingWindow(archicad.port);
    await archicad.run({ op: 'ac.nav.delete', itemIds: [item] }).catch(() => {});
    throw error;
  }
}

/** Returns null if Archicad doesn't report all data to be copied. */
async function readWorksheetElements(
  archicad: EditedArchicad,
  database: string,
): Promise<readonly WorksheetElement[] | null> {
  const databases = [{ databaseId: { guid: database } }];
  const guids = new Set<string>();
  for (const command of ['GetElementsInDrawOrder', 'GetAllElements']) {
    for (const guid of elementGuids((await archicad.tapir(command, { databases })).elements)) guids.add(guid);
  }
  const elements: WorksheetElement[] = [];
  let isComplete = true;
  const ask = async (batch: readonly string[]) => {
    const fields = ['type', 'id', 'layerIndex', 'drawIndex', 'details'];
    return (await archicad.tapir('GetDetailsOfElements', { elements: elementsOf(batch), fields }))
      .detailsOfElements;
  };
  await askInBatches([...guids], AT_ONCE, ask, (guid, answer) => {
    const entry = answer ?? {};
    const type = textOr(entry.type, '');
    const details = isRecord(entry.details) && !entry.error ? entry.details : null;
    if (entry.fromOtherDatabase || (!details && (type === '' || isCopied(type)))) isComplete = false;
    elements.push({ guid, type, entry, details: details ?? {} });
  });
  return isComplete ? elements : null;
}

const favoriteName = (tag: string, index: number): string => `Dolva copy ${tag} ${index}`;

/** Creates temporary favorites, and returns their names keyed by the id of the source element. */
async function makeTemporaryFavorites(
  archicad: EditedArchicad,
  copies: readonly WorksheetCopy[],
  tag: string,
): Promise<ReadonlyMap<string, string>> {
  const favorites = new Map<string, string>();
  const named = copies.map(({ source }, index) => ({ source, name: favoriteName(tag, index) }));
  for (const chunk of runsOf(named, () => '')) {
    const favoritesFromElements = chunk.map(({ source, name }) => ({ ...elementId(source), favorite: name }));
    const reply = await archicad
      .tapir('CreateFavoritesFromElements', { favoritesFromElements })
      .catch(() => null);
    if (!reply) break;
    const names = chunk.map(({ name }) => name);
    const made = new Set(perIdOutcome(reply, names).ok);
    for (const { source, name } of chunk) if (made.has(name)) favorites.set(source, name);
  }
  return favorites;
}

async function deleteFavoritesInChunks(archicad: EditedArchicad, all: readonly string[]): Promise<void> {
  try {
    for (const names of runsOf(all, () => '')) await archicad.run({ op: 'ac.favorites.delete', names });
  } catch (error) {
    console.warn('[archicad] temporary favorites stay in the project', error);
  }
}

/** Splits the items into groups of successive items with the same key, each small enough for one command. */
function runsOf<Item>(items: readonly Item[], keyOf: (item: Item) => string): readonly (readonly Item[])[] {
  const runs: { readonly key: string; readonly items: Item[] }[] = [];
  for (const item of items) {
    const last = runs.at(-1);
    const key = keyOf(item);
    if (last && last.key === key && last.items.length < AT_ONCE) last.items.push(item);
    else runs.push({ key, items: [item] });
  }
  return runs.map((run) => run.items);
}

/** Returns warnings about what could not be copied. */
async function createWorksheetCopies(
  worksheet: EditedArchicad,
  copies: readonly WorksheetCopy[],
  favorites: ReadonlyMap<string, string>,
): Promise<readonly string[]> {
  const warnings: string[] = [];
  const refusals: string[] = [];
  let withoutFavorite = 0;
  const create = async (kind: CreatedType, items: readonly ArchicadOp<'ac.create'>['items'][number][]) => {
    const { createdByItem, failed, warnings: told } = await worksheet.run({ op: 'ac.create', kind, items });
    warnings.push(...told);
    const messages = new Map(failed.map(({ id, message }) => [id, message]));
    return items.map((_, index) =>
      createdByItem?.[index] ? null : (messages.get(`new:${index}`) ?? 'Archicad did not create it'),
    );
  };
  for (const run of runsOf(copies, ({ kind }) => kind)) {
    const kind = run[0]?.kind;
    if (!kind) continue;
    const named = run.map(({ source, item }) => ({ item, favoriteName: favorites.get(source) }));
    const messages = await create(
      kind,
      named.map(({ item, favoriteName: name }) =>
        name === undefined ? item : { ...item, favoriteName: name },
      ),
    );
    const missing = named.flatMap(({ item, favoriteName: name }, index) => {
      const message = messages[index] ?? null;
      if (message !== null && name === undefined) refusals.push(message);
      return message !== null && name !== undefined ? [item] : [];
    });
    if (missing.length === 0) continue;
    // Archicad may have refused only the favorites, so these elements are created without them.
    const again = (await create(kind, missing)).flatMap((message) => message ?? []);
    refusals.push(...again);
    withoutFavorite += missing.length - again.length;
  }
  return [
    ...warnings,
    ...counted([
      [refusals.length, `${notCopied(refusals.length)}: ${refusals[0]}`],
      [withoutFavorite, `${elementCount(withoutFavorite)} came across without arrowheads or category.`],
    ]),
  ];
}

const elementCount = (count: number): string => (count === 1 ? '1 element' : `${count} elements`);
const notCopied = (count: number): string =>
  `${elementCount(count)} ${count === 1 ? 'was' : 'were'} not copied`;

/** Returns the texts whose count isn't zero. */
const counted = (entries: readonly (readonly [count: number, text: string])[]): readonly string[] =>
  entries.flatMap(([count, text]) => (count > 0 ? [text] : []));

function sourceWarnings(
  elements: readonly WorksheetElement[],
  copies: readonly WorksheetCopy[],
  favorites: ReadonlyMap<string, string>,
): readonly string[] {
  const left = new Map<string, number>();
  for (const { type } of elements) if (!isCopied(type)) left.set(type, (left.get(type) ?? 0) + 1);
  const types = [...left].map(([type, count]) => `${count} ${type}`);
  const splines =
    elements.filter(({ type }) => type === 'Spline').length -
    copies.filter(({ kind }) => kind === 'Spline').length;
  const styled = elements.filter(
    ({ type, details }) => type === 'Text' && recordsOf(details.runs).length > 1,
  );
  const plain = copies.filter(({ kind, source }) => WITH_CATEGORY.includes(kind) && !favorites.has(source));
  const refused = `Archicad refused the temporary Favorite of ${elementCount(plain.length)}`;
  return counted([
    [types.length, `Not copied: ${types.join(', ')}`],
    [splines, `${notCopied(splines)}: Archicad makes a spline from three points or more.`],
    [styled.length, 'A text with several styles came across in one style.'],
    [plain.length, `${refused}, so arrowheads and line and fill categories did not come across.`],
  ]);
}
