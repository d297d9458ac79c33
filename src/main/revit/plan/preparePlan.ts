import { basename, extname } from 'node:path';
import { reasonOf } from '../../../node/reasonOf';
import type { PlanDocument } from '../../../shared/cad/plan';
import { covers } from '../../../shared/cad/revision';
import type { PrepareResult } from '../../../shared/records/models';
import { cancelledResult, type PrepareRequest } from '../../cad/prepareRequest';
import { BridgeError } from '../../cad/requests/bridgeRequest';
import { type RevitBridge, type RevitHolder, revitBusyMessage, revitRequest } from '../bridge';
import type { RevitOpener } from '../opening/opener';
import { REVIT_ATTRIBUTES } from './attributes';
import type { LevelCatalog } from './LevelReader';
import type { RevitPlanCache, RevitPlanFiles } from './RevitPlanFiles';
import { type LevelRequest, readRevitLevelPlan } from './readLevel';
import {
  activeRevitLevel,
  contextOf,
  levelsOf,
  type PlanContext,
  type RevitLevel,
  storiesFromLevels,
  viewsOf,
} from './stories';

export const AGENT_BUSY =
  'Dolva is working in this Revit document right now. Try again when the run has finished.';
const FRESH_MS = 120_000;
const CATALOG_MS = 60_000;
const LAST_PLAN = 'Showing the last plan read from Revit';

/** A plan with its first level. */
export interface FirstReading {
  readonly plan: PlanDocument;
  readonly first: RevitLevel;
  readonly catalog: LevelCatalog;
}

export interface PlanPreparation extends PrepareRequest {
  /** Revision that the plan must include, or null if the caller doesn't know it. */
  readonly needs: string | null;
}

interface Dependencies {
  readonly files: RevitPlanFiles;
  readonly bridge: Pick<RevitBridge, 'revitAgentBusy' | 'inRevit'>;
  readonly opener: Pick<RevitOpener, 'openRevitDocument'>;
  readonly currentRevision: (path: string) => Promise<string | null>;
  /** Reads the changes between two revisions into the plan. Returns false if they are unknown or too many. */
  readonly catchUp: (path: string, reach: { readonly from: string; readonly to: string }) => Promise<boolean>;
  readonly isReadingLevels: (path: string) => boolean;
  /** Writes a new plan and starts to read the other levels into it. Returns the path of its file. */
  readonly keep: (path: string, reading: FirstReading) => Promise<string>;
}

/**
 * Returns the last plan if it is current, or else a new one with the level that the user has open. If Revit
 * can't be read, the last plan is returned with the reason.
 */
export async function preparePlan(request: PlanPreparation, parts: Dependencies): Promise<PrepareResult> {
  const { path, progress, signal, force } = request;
  const { files, bridge, opener } = parts;
  // Pages refuse a damaged plan, so it counts as missing.
  const plan = await files.readPlan(path);
  const kept = plan && (await files.readPlanCache(path));
  const last = kept && { status: 'ready', path: kept.path, source: 'cache', app: 'revit' };
  if (last && !force && (await isCurrent(request, plan, kept, parts))) return last;
  const cancelled = cancelledResult(path, 'revit');

  const lastOr = (message: string, text: string, result: PrepareResult): PrepareResult =>
    last
      ? {
          ...last,
          message,
          warning: `${LAST_PLAN}${text}`,
          readAt: new Date(Date.now() - kept.ageMs).toISOString(),
          ...(!kept.meta?.complete && !parts.isReadingLevels(path) && { isPartial: true }),
        }
      : result;

  progress('Waiting for Revit…');
  const opened = await opener.openRevitDocument(path, progress, signal);
  if (signal.aborted) return cancelled;
  if (!opened.ok) {
    const { status, message = '' } = opened.result;
    const reason = status === 'ready' ? '' : message;
    return lastOr(reason, `. ${reason}`, opened.result);
  }
  // The agent must not wait for its own run to end.
  if (!request.ofAgent && (await bridge.revitAgentBusy(path))) {
    return lastOr(AGENT_BUSY, `. ${AGENT_BUSY}`, { status: 'busy', app: 'revit', message: AGENT_BUSY, path });
  }
  try {
    const reading = await bridge.inRevit(
      path,
      (holder) => readFirstLevel(request, holder, bridge, files.writeAhead()),
      'normal',
      'reading the floor plan',
    );
    const file = await parts.keep(path, reading);
    const [warning] = reading.plan.warnings;
    return { status: 'ready', path: file, source: 'converted', app: 'revit', warning };
  } catch (error) {
    if (signal.aborted) return cancelled;
    const refused = { app: 'revit', path };
    if (error instanceof BridgeError && error.code === 'busy') {
      const message = `${revitBusyMessage(error)}. Deal with it in Revit: loading goes on by itself.`;
      return lastOr(message, `. ${message}`, { ...refused, status: 'busy', message });
    }
    const reason = reasonOf(error);
    const message = `Could not read the floor plan from Revit: ${reason}`;
    return lastOr(message, `; reading it again failed: ${reason}`, { ...refused, status: 'failed', message });
  }
}

/**
 * Whether the last plan is current. A stale plan is first updated with the changes since it was read, if Revit
 * still knows them.
 */
async function isCurrent(
  { path, needs }: PlanPreparation,
  { revision = null }: PlanDocument,
  { meta, ageMs }: RevitPlanCache,
  { isReadingLevels, currentRevision, catchUp }: Dependencies,
): Promise<boolean> {
  const isReading = !meta?.complete && isReadingLevels(path);
  if (isReading && (needs === null || covers(revision, needs))) return true;
  // While the other levels are being read, only missing changes are added. Otherwise the reading would start
  // again with the first level.
  if (!isReading && !meta?.complete) return false;
  const now = await currentRevision(path);
  if (now === null) return needs === null && ageMs < FRESH_MS;
  if (!(isReading || meta?.views) || revision === null) return false;
  return covers(revision, now) || (await catchUp(path, { from: revision, to: now }));
}

/** Must be called with the lock of the port. */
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
    // Some bridges report the revision only with the document.
    revision: covers(reading.revision, document.revision) ? reading.revision : document.revision,
    stories,
    activeStory: context.storyByLevel.get(first.id) ?? 0,
    ...REVIT_ATTRIBUTES,
    elements: reading.elements,
    undrawnTypes: {},
    warnings: reading.warnings,
  };
  return { plan, first, catalog: { ...context, views } };
}

/** Maps levels and views to stories. Before any level is read, only the list of levels names their views. */
function contextOfLevels(levels: readonly RevitLevel[]): PlanContext {
  const { storyByLevel } = contextOf(storiesFromLevels(levels));
  const storyByView = new Map<number, number>();
  for (const [id, story] of storyByLevel) {
    const planViews = levels.find((level) => level.id === id)?.planViews ?? [];
    for (const view of planViews) if (!storyByView.has(view)) storyByView.set(view, story);
  }
  return { storyByLevel, storyByView };
}
