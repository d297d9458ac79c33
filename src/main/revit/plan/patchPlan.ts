import type { PlanDocument, PlanElement, PlanStory } from '../../../shared/cad/plan';
import { type PatchReach, patchedRevision } from '../../../shared/cad/revision';
import type { RevitPatch } from '../../../shared/cad/revit/link';
import { numberOr, recordsOf, textOr } from '../../../shared/read';
import { BridgeError } from '../../cad/requests/bridgeRequest';
import type { LockPriority } from '../../cad/requests/PortLocks';
import { type RevitBridge, revitRequest } from '../bridge';
import { toPlanElement } from './elements/planElement';
import type { LevelReader } from './LevelReader';
import type { RevitPlanFiles } from './RevitPlanFiles';
import { contextOf, levelsOf, mergeLevels, type RevitLevel, withoutLevels } from './stories';
import type { Fields } from './values';

const EXACT_MS = 20_000;
const FAST_MS = 90_000;
const LEVELS_MS = 60_000;
/** Maximum number of ids in a request. Revit refuses longer lists. */
const IDS_AT_ONCE = 300;
/** Default height of the cut above a level, in metres. */
const CUT_HEIGHT = 1.2;
const TOLERANCE = 1e-6;

export async function readLevelList(
  inRevit: RevitBridge['inRevit'],
  path: string,
  priority?: LockPriority,
): Promise<readonly RevitLevel[]> {
  const options = { query: { document: path }, timeoutMs: LEVELS_MS };
  const read = ({ port }: { readonly port: number }) => revitRequest(port, 'GET', 'levels', options);
  return levelsOf((await inRevit(path, read, priority, 'reading the levels')).levels);
}

/** Ports of older bridges that don't support the exact cut. */
const withoutExactCut = new Set<number>();

/** Reads how plans show these elements, on all levels. */
async function snapshotRevitElements(port: number, path: string, ids: readonly number[]): Promise<Fields> {
  const read = (cut_mode: string, timeoutMs: number) => {
    const body = { document: { path }, ids, levels: 'all', cut_mode };
    return revitRequest(port, 'POST', 'snapshot/plan', { body, timeoutMs });
  };
  if (!withoutExactCut.has(port)) {
    try {
      return await read('exact', EXACT_MS);
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error);
      if (error instanceof BridgeError && error.status === 400) {
        withoutExactCut.add(port);
        console.warn(`[revit] port ${port} refused cut_mode exact (${reason}); patches use the fast cut`);
      } else {
        console.warn(
          `[revit] exact cut of ${ids.length} elements failed or was slow (${reason}); reading the fast cut`,
        );
      }
    }
  }
  return read('fast', FAST_MS);
}

interface Snapshot {
  readonly revision: string | null;
  readonly records: readonly Fields[];
  readonly levels: readonly RevitLevel[];
}

async function readElements(
  inRevit: RevitBridge['inRevit'],
  path: string,
  ids: readonly number[],
): Promise<Snapshot> {
  const records: Fields[] = [];
  const whole = new Map<number, RevitLevel>();
  const short = new Map<number, RevitLevel>();
  let revision: string | null = null;
  for (const batch of idBatches(ids)) {
    const read = ({ port }: { readonly port: number }) => snapshotRevitElements(port, path, batch);
    const reply = await inRevit(path, read, 'normal', 'reading what has changed');
    revision = textOr(reply.revision, revision);
    records.push(...recordsOf(reply.elements));
    for (const level of levelsOf(reply.levels)) whole.set(level.id, level);
    for (const level of levelsOf(reply.level_index)) short.set(level.id, level);
  }
  return { revision, records, levels: [...new Map([...short, ...whole]).values()] };
}

export function* idBatches(ids: readonly number[]): Generator<readonly number[]> {
  for (let from = 0; from < ids.length; from += IDS_AT_ONCE) yield ids.slice(from, from + IDS_AT_ONCE);
}

export interface PatchRequest {
  readonly path: string;
  readonly changed: readonly number[];
  readonly deleted: readonly number[];
  readonly reach: PatchReach;
}

interface Dependencies {
  readonly files: RevitPlanFiles;
  readonly inRevit: RevitBridge['inRevit'];
  readonly levelReader: LevelReader;
  readonly currentRevision: (path: string) => Promise<string | null>;
}

export interface RevitPlanPatch extends Pick<RevitPatch, 'elements' | 'removed' | 'revision' | 'stories'> {
  readonly deleted: readonly string[];
  /** Whether the plan was saved. False if the disk is full or refuses it for another reason. */
  readonly isKept: boolean;
}

/** Reads changed elements again and merges them into the plan. Returns null if there is no plan. */
export async function patchPlan(
  { path, changed, deleted, reach }: PatchRequest,
  { files, inRevit, levelReader, currentRevision }: Dependencies,
): Promise<RevitPlanPatch | null> {
  if (!(await files.readPlanCache(path))) return null;
  const deletedIds = new Set(deleted);
  const requestedIds = [...new Set(changed)].filter((id) => !deletedIds.has(id));
  const read = await readElements(inRevit, path, requestedIds);

  return files.serializePlanWrite(path, async () => {
    const before = await files.readPlan(path);
    if (!before) return null;
    const levels = [
      ...read.levels,
      ...(await missingLevels(before, read, requestedIds, () => readLevelList(inRevit, path))),
    ];
    const merged = mergeLevels(before, levels);
    const known = withoutLevels(merged.plan, (id) => deletedIds.has(id));
    const fresh = freshElements(known.stories, read.records);
    // Levels are never drawn themselves, so a renamed level must not count as deleted.
    const isLevel = new Set(known.stories.map(({ revitId }) => revitId));
    const undrawn = requestedIds.filter((id) => !fresh.has(String(id)) && !isLevel.has(id));
    const removed = new Set([...deleted, ...undrawn].map(String));
    const patched = mergeElements(known, fresh, removed);
    const revision = read.revision ?? (removed.size > 0 ? await currentRevision(path) : null);

    const plan = {
      ...known,
      elements: patched.elements,
      revision: patchedRevision(before.revision, reach),
      createdAt: new Date().toISOString(),
    };
    const redrawn = levelsWithChangedView(known, [...changed, ...deleted]);
    const unread = [...merged.added, ...merged.moved, ...redrawn];
    const isKept = await files.rewritePlan(path, plan, { unread });
    levelReader.notePatched(path, [...removed, ...fresh.keys(), ...unread.map(String)]);
    levelReader.start(path);
    return {
      elements: patched.fresh,
      removed: [...removed],
      deleted: deleted.map(String),
      revision,
      isKept,
      // Included even if the stored plan already has them, because the pages may not.
      stories: known.stories,
    };
  });
}

/**
 * Returns the levels whose view is among the changed elements. The view may now hide elements or cut the level at
 * another height, and Revit doesn't report which elements that affects.
 */
const levelsWithChangedView = ({ stories }: PlanDocument, ids: readonly number[]): readonly number[] =>
  stories.flatMap(({ revitId, revitViewId }) =>
    revitId !== undefined && typeof revitViewId === 'number' && ids.includes(revitViewId) ? [revitId] : [],
  );

/** Returns levels that the responses lack, although elements are on them or they have changed themselves. */
async function missingLevels(
  { stories }: PlanDocument,
  { records, levels }: Snapshot,
  requestedIds: readonly number[],
  readList: () => Promise<readonly RevitLevel[]>,
): Promise<readonly RevitLevel[]> {
  const reportedIds = new Set(levels.map(({ id }) => id));
  const known = new Set(stories.flatMap(({ revitId }) => revitId ?? []));
  const named = records.flatMap(({ level_id }) => numberOr(level_id, null) ?? []);
  const missing = new Set(
    [...named.filter((id) => !known.has(id)), ...requestedIds.filter((id) => known.has(id))].filter(
      (id) => !reportedIds.has(id),
    ),
  );
  if (missing.size === 0) return [];
  return (await readList().catch(() => [])).filter(({ id }) => missing.has(id));
}

/** Returns the elements keyed by their GUID, each with its copies on other stories. */
function freshElements(
  stories: readonly PlanStory[],
  records: readonly Fields[],
): ReadonlyMap<string, readonly PlanElement[]> {
  const context = contextOf(stories);
  const viewOf = new Map(stories.map(({ index, revitViewId }) => [index, revitViewId]));
  const fresh = new Map<string, PlanElement[]>();
  for (const record of records) {
    const element = toPlanElement(record, context);
    if (!element) continue;
    const owner = element.annotation?.ownerView ?? null;
    // This annotation belongs to another view of the level, which has its own plan.
    if (owner !== null && owner !== viewOf.get(element.story)) continue;
    const copies = fresh.get(element.guid) ?? [];
    fresh.set(element.guid, copies);
    copies.push(element);
  }
  return fresh;
}

/** Replaces elements where they are in the list, so that their order stays the same as in the pages. */
function mergeElements(
  { elements, stories }: PlanDocument,
  read: ReadonlyMap<string, readonly PlanElement[]>,
  removed: ReadonlySet<string>,
): { readonly elements: readonly PlanElement[]; readonly fresh: readonly PlanElement[] } {
  const before = new Map([...read.keys()].map((guid): [string, PlanElement[]] => [guid, []]));
  for (const element of elements) before.get(element.guid)?.push(element);
  const fresh = [...read].flatMap(([guid, copies]) => allCopies(copies, before.get(guid) ?? [], stories));
  const waiting = new Map(fresh.map((element) => [keyOf(element), element]));
  const merged = elements.flatMap((element) => {
    if (removed.has(element.guid)) return [];
    if (!read.has(element.guid)) return element;
    const key = keyOf(element);
    const again = waiting.get(key) ?? [];
    waiting.delete(key);
    return again;
  });
  return { elements: [...merged, ...waiting.values()], fresh };
}

const keyOf = ({ guid, story }: PlanElement): string => `${guid}@${story}`;

/**
 * Adds the copies on other stories. Some bridges return an element once, although several stories show it.
 */
function allCopies(
  read: readonly PlanElement[],
  before: readonly PlanElement[],
  stories: readonly PlanStory[],
): readonly PlanElement[] {
  const [only] = read;
  if (!only || read.length > 1 || only.annotation) return read;
  const last = before.find(({ story }) => story === only.story);
  const isWhereItWas =
    last !== undefined && last.box?.zMin === only.box?.zMin && last.box?.zMax === only.box?.zMax;
  const shown = isWhereItWas ? before.map(({ story }) => story) : storiesThatCut(only, stories);
  const copies = shown.flatMap((story): readonly PlanElement[] => {
    if (story === only.story) return [];
    const old = before.find((copy) => copy.story === story);
    return [{ ...only, story, planRep: old ? (old.planRep ?? only.planRep) : 'cut' }];
  });
  return [only, ...copies];
}

function storiesThatCut({ type, box }: PlanElement, stories: readonly PlanStory[]): readonly number[] {
  if (!box || (type !== 'Wall' && type !== 'Column')) return [];
  return stories
    .filter(({ level, cutHeight }) => {
      const cut = level + (cutHeight ?? CUT_HEIGHT);
      return cut > box.zMin + TOLERANCE && cut < box.zMax - TOLERANCE;
    })
    .map(({ index }) => index);
}
