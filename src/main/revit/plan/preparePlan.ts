import { basename, extname } from 'node:path';
import type { PlanDocument } from '../../../shared/cad/plan';
import { reasonOf } from '../../../shared/reasonOf';
import type { PrepareResult } from '../../../shared/records/models';
import { BridgeError } from '../../cad/bridgeRequest';
import { cancelledResult, type PrepareRequest } from '../../models/prepareRequest';
import { revitBusyMessage, revitRequest } from '../bridge';
import { contextOf, type PlanContext, type RevitPlanCache, type RevitPlanFiles } from '../cache';
import type { RevitBridge, RevitHolder, RevitOpener } from '../parts';
import { REVIT_ATTRIBUTES } from './attributes';
import { type LevelRequest, readRevitLevelPlan } from './readLevel';
import {
  activeRevitLevel,
  levelsOf,
  type RevitLevel,
  type RevitView,
  storiesFromLevels,
  viewsOf,
} from './stories';

export const AGENT_BUSY =
  'Dolva is working in this Revit document right now. Try again when the run has finished.';
const FRESH_MS = 120_000;
const CATALOG_MS = 60_000;
const LAST_PLAN = 'Showing the last plan read from Revit';

/** A plan with one level, and what it takes to read the others. */
interface FirstReading {
  readonly plan: PlanDocument;
  readonly first: RevitLevel;
  readonly others: readonly RevitLevel[];
  readonly context: PlanContext;
  readonly views: readonly RevitView[];
}

export interface RemainingLevels extends Pick<FirstReading, 'context' | 'views'> {
  readonly levels: readonly RevitLevel[];
}

interface Neighbours {
  readonly files: RevitPlanFiles;
  readonly bridge: Pick<RevitBridge, 'revitAgentBusy' | 'inRevit'>;
  readonly opener: Pick<RevitOpener, 'openRevitDocument'>;
  readonly currentRevision: (path: string) => Promise<string | null>;
  /** Reads what has changed since; false when that can't be told, or is too much. */
  readonly catchUp: (path: string, since: string) => Promise<boolean>;
  readonly isReadingLevels: (path: string) => boolean;
  readonly readRemaining: (remaining: RemainingLevels) => void;
}

/** The plan of a document: the last one while it holds, else a new one with the level that the user has in front. */
export async function preparePlan(request: PrepareRequest, parts: Neighbours): Promise<PrepareResult> {
  const { path, progress, signal, force } = request;
  const { files, bridge, opener } = parts;
  // A damaged one would be shown, refused by the page and shown again, for good.
  const last = (await files.readPlan(path)) && (await files.readPlanCache(path));
  const lastPlan = last && { status: 'ready', path: last.path, source: 'cache', app: 'revit' };
  if (lastPlan && !force && (await isCurrent(path, last, parts))) return lastPlan;
  const cancelled = cancelledResult(path, 'revit');

  progress('Waiting for Revit…');
  const opened = await opener.openRevitDocument(path, progress, signal);
  if (signal.aborted) return cancelled;
  if (!opened.ok) {
    const { status, message = '' } = opened.result;
    const warning = `${LAST_PLAN}. ${status === 'ready' ? '' : message}`;
    return lastPlan ? { ...lastPlan, warning } : opened.result;
  }
  if (await bridge.revitAgentBusy(path)) {
    return lastPlan ?? { status: 'busy', app: 'revit', message: AGENT_BUSY, path };
  }
  try {
    const { plan, first, others, ...more } = await bridge.inRevit(
      path,
      (holder) => readFirstLevel(request, holder, bridge, files.writeAhead()),
      'normal',
      'reading the floor plan',
    );
    const complete = others.length === 0;
    const known = { complete, revision: plan.revision ?? null, levelsDone: [first.id] };
    const file = await files.serializePlanWrite(path, () => files.writePlanPackage(path, plan, known));
    if (!complete) parts.readRemaining({ levels: others, ...more });
    return { status: 'ready', path: file, source: 'converted', app: 'revit', warning: plan.warnings[0] };
  } catch (error) {
    if (signal.aborted) return cancelled;
    const refused = { app: 'revit', path };
    if (error instanceof BridgeError && error.code === 'busy') {
      const message = `${revitBusyMessage(error)}. Deal with it in Revit, then retry.`;
      return lastPlan ?? { ...refused, status: 'busy', message };
    }
    const reason = reasonOf(error);
    return lastPlan
      ? { ...lastPlan, warning: `${LAST_PLAN}; reading it again failed: ${reason}` }
      : { ...refused, status: 'failed', message: `Could not read the floor plan from Revit: ${reason}` };
  }
}

async function isCurrent(
  path: string,
  { meta, ageMs }: RevitPlanCache,
  { isReadingLevels, currentRevision, catchUp }: Neighbours,
): Promise<boolean> {
  if (isReadingLevels(path)) return true;
  if (!meta?.complete) return false;
  const now = await currentRevision(path);
  if (now === null) return ageMs < FRESH_MS;
  if (!meta.views || meta.revision === null) return false;
  return meta.revision === now || (await catchUp(path, meta.revision));
}

/** Call it under the port's lock. */
async function readFirstLevel(
  { path, progress, signal }: PrepareRequest,
  holder: RevitHolder,
  { inRevit }: Pick<RevitBridge, 'inRevit'>,
  onPage: LevelRequest['onPage'],
): Promise<FirstReading> {
  const { port, document } = holder;
  signal.throwIfAborted();
  progress('Reading levels…');
  const query = { document: path };
  const list = (route: string) => revitRequest(port, 'GET', route, { query, timeoutMs: CATALOG_MS });
  const levels = levelsOf((await list('levels')).levels);
  const views = viewsOf((await list('views')).views);
  const first = activeRevitLevel(holder, levels, views);
  if (!first) throw new Error('The document has no levels.');
  const context = contextOfLevels(levels);
  const reading = await readRevitLevelPlan({
    inRevit,
    lockedPort: port,
    path,
    level: first,
    context,
    progress,
    signal,
    onPage,
  });
  signal.throwIfAborted();
  const stories = storiesFromLevels(levels, reading.headers, views);
  const plan: PlanDocument = {
    version: 1,
    source: path,
    projectName: document.title ?? basename(path, extname(path)),
    createdAt: new Date().toISOString(),
    app: 'revit',
    units: 'm',
    revision: reading.revision,
    stories,
    activeStory: context.storyByLevel.get(first.id) ?? 0,
    ...REVIT_ATTRIBUTES,
    elements: reading.elements,
    undrawnTypes: {},
    warnings: reading.warnings,
  };
  return { plan, first, others: levels.filter((level) => level !== first), context, views };
}

/** Before any level is read, only the list of levels says which views belong to them. */
function contextOfLevels(levels: readonly RevitLevel[]): PlanContext {
  const { storyByLevel } = contextOf(storiesFromLevels(levels));
  const storyByView = new Map<number, number>();
  for (const [id, story] of storyByLevel) {
    const planViews = levels.find((level) => level.id === id)?.planViews ?? [];
    for (const view of planViews) if (!storyByView.has(view)) storyByView.set(view, story);
  }
  return { storyByLevel, storyByView };
}
