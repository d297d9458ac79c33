import { toast } from 'sonner';
import type { RevitOpsBatch, RevitOpsReply, RevitOpsResult } from '../../../../shared/cad/revit/operations';
import type { EditQueue } from '../../kit/edits/EditQueue';
import { placementStatus, refusedEdit } from '../../kit/edits/outcome';
import type {
  RevitCreateResult,
  RevitCreateSpec,
  RevitEditsController,
  RevitOutcome,
  RevitPendingOp,
} from '../editorTypes';
import { placingCount, storyOf } from '../store/readers';
import { buildRevitCreateBatch } from './batches';
import { type EditDesk, LONG_TOAST_MS, OPTIMISTIC_MS } from './desk';
import {
  isLostAnswer,
  isUnseen,
  revitOutcome,
  revitPlacementError,
  revitStatusMessage,
  revitWarnings,
  showOtherWarnings,
  showRevitWarnings,
} from './messages';
import { PlacementRefError, revitPlacementDeps } from './placementOps';
import type { ElementReads } from './reads';
import { createSheetQuestions } from './sheetQuestions';

const MAX_AT_ONCE = 20;
const MAX_REMEMBERED = 500;
const REJECTED_TOAST_MS = 10_000;

/** Id of the message that offers to retry a placement. */
const retryId = ({ key }: RevitCreateSpec): string => `retry ${key}`;

const nothingPlaced = (outcome: RevitOutcome): RevitCreateResult => ({
  status: placementStatus(outcome),
  created: new Map(),
  touched: [],
  outcome,
});

/**
 * Sends a placement again. A lost response is requested with the same key, so that nothing is created twice.
 */
type Again = (key: string) => void;

export interface Placements extends Pick<RevitEditsController, 'runCreate' | 'createdBy'> {
  /** Sends a placement that has waited, after all placements sent before it. */
  send(spec: RevitCreateSpec, key: string, again: Again): Promise<RevitCreateResult>;
}

/** Creates new elements. Revit processes one placement after the other. */
export function createPlacements(
  desk: EditDesk,
  { refreshDetails, viewPhase }: Pick<ElementReads, 'refreshDetails' | 'viewPhase'>,
  queue: Pick<EditQueue<RevitPendingOp>, 'hold'>,
): Placements {
  const { store } = desk;
  const state = () => store.getState();
  /** Keyed by operation, most recently updated last. */
  const created = new Map<string, readonly number[]>();
  const mayAnnotate = createSheetQuestions(desk);
  let lastPlacement: Promise<unknown> = Promise.resolve();

  async function run(
    spec: RevitCreateSpec,
    key: string,
    onRetry: Again = (next) => void run(spec, next),
  ): Promise<RevitCreateResult> {
    const notNow = (message: string) => {
      toast.message(message);
      return nothingPlaced(refusedEdit(message, true));
    };
    if (!desk.canEdit) {
      return notNow(`${spec.label}: placing elements needs the desktop app with Revit open`);
    }
    if (!(await mayAnnotate(spec))) return nothingPlaced(refusedEdit('Cancelled'));
    if (state().agentBusy || waitsForOther(spec)) return hold(spec);
    const count = placingCount(state());
    if (count >= MAX_AT_ONCE) {
      return notNow(`${count} placements are still being applied in Revit; wait a moment`);
    }
    return placements.send(spec, key, onRetry);
  }

  const placements: Placements = {
    createdBy: (opKey) => created.get(opKey),
    runCreate: (spec, onRetry) => run(spec, spec.key, onRetry),
    send(spec, key, again) {
      // The user has finished the same drawing again, instead of pressing "Retry".
      toast.dismiss(retryId(spec));
      const waiting = { created: null, until: null, queued: false };
      state().addGhost({ key: spec.key, story: spec.story, shapes: spec.ghost, ...waiting });
      const sending = lastPlacement.then(() => attempt(spec, key, again, true));
      lastPlacement = sending.catch(() => {});
      return sending;
    },
  };

  /** Whether the placement depends on another one that is still waiting. */
  function waitsForOther(spec: RevitCreateSpec): boolean {
    const missing = revitPlacementDeps(spec).filter((key) => !created.has(key));
    const waiting = state().pendingOps.flatMap((op) => (op.spec.type === 'create' ? op.spec.ops : []));
    return waiting.some(({ key }) => missing.includes(key));
  }

  function hold(spec: RevitCreateSpec): RevitCreateResult {
    const { key: id, label, dependsOn: ids } = spec;
    state().dropGhost(id);
    queue.hold({ id, label, spec, ids, createdAt: Date.now() });
    return nothingPlaced({ status: 'waiting' });
  }

  /** Returns the phase of the view in which the elements are placed. */
  function phaseFor({ annotation, viewId, story }: RevitCreateSpec): Promise<number | null> {
    const view = viewId ?? storyOf(state().plan, story)?.revitViewId;
    if (annotation || typeof view !== 'number') return Promise.resolve(null);
    return viewPhase(view).then(
      (phase) => phase?.id ?? null,
      () => null,
    );
  }

  async function attempt(
    spec: RevitCreateSpec,
    key: string,
    again: Again,
    isFirst: boolean,
  ): Promise<RevitCreateResult> {
    const phase = await phaseFor(spec);
    let batch: RevitOpsBatch;
    try {
      batch = buildRevitCreateBatch({ ...spec, key }, state(), created, phase);
    } catch (error) {
      state().dropGhost(spec.key);
      if (!(error instanceof PlacementRefError)) throw error;
      const message = `${spec.label}: the segment it continues from was not created, so the run ends here`;
      desk.showFailure(spec.label, message);
      return nothingPlaced(refusedEdit(message));
    }
    const result = await desk.change(batch);
    if (result.status === 'ok') return settle(spec, result.result);
    if (result.status === 'busy') return hold(spec);
    if (result.status === 'stale' && isFirst) {
      if (result.current) state().setRevision(result.current);
      return (await failureIfHostDeleted(spec)) ?? attempt(spec, crypto.randomUUID(), again, false);
    }
    // Revit remembers the keys of refused placements, so only a lost response is requested with the same key.
    const message = refuse(spec, result, () => again(isLostAnswer(result) ? key : crypto.randomUUID()));
    return nothingPlaced(revitOutcome(result, message));
  }

  function settle(spec: RevitCreateSpec, reply: RevitOpsReply): RevitCreateResult {
    const { results = [], revision_before, revision_after = null, replayed } = reply;
    const made = new Map(spec.ops.map(({ key }, at) => [key, results[at]?.created ?? []]));
    for (const [key, ids] of made) {
      created.delete(key);
      created.set(key, ids);
    }
    for (const key of [...created.keys()].slice(0, -MAX_REMEMBERED)) created.delete(key);
    const ids = [...made.values()].flat();
    const touched = results.flatMap(({ element_ids = [] }) => element_ids);
    desk.takeReply(reply);
    if (ids.length === 0) {
      state().dropGhost(spec.key);
      const message = `${spec.label}: Revit reported nothing created`;
      desk.showFailure(spec.label, message);
      return { ...nothingPlaced(refusedEdit(message)), created: made, touched };
    }
    state().settleGhost(spec.key, ids.map(String), revision_after);
    desk.later(OPTIMISTIC_MS, () => state().dropGhost(spec.key));
    const warnings = revitWarnings(reply);
    desk.note({
      kind: 'ops',
      op: 'revit.create',
      label: spec.label,
      ids: [...new Set([...ids, ...touched])],
      created: ids,
      result: replayed ? 'replayed' : 'applied',
      revision_before,
      revision_after,
      warnings,
    });
    showRevitWarnings(`Revit warned while applying ${spec.label}`, warnings);
    return { status: 'applied', created: made, touched, outcome: { status: 'done', reply } };
  }

  /** Returns a failure if an element on which the placement depends was deleted, otherwise null. */
  async function failureIfHostDeleted({
    key,
    tool,
    label,
    dependsOn,
  }: RevitCreateSpec): Promise<RevitCreateResult | null> {
    await refreshDetails(dependsOn);
    const { details, revision } = state();
    const deleted = dependsOn.filter((id) => details.get(id)?.record === null);
    if (deleted.length === 0) return null;
    state().dropGhost(key);
    const message =
      tool === 'door' || tool === 'window'
        ? `The wall changed in Revit; place the ${tool} again`
        : 'An element it connects to changed in Revit; place the element again';
    desk.showFailure(label, message, { duration: LONG_TOAST_MS });
    desk.note({
      kind: 'ops',
      op: 'revit.create',
      label,
      ids: deleted.map(Number),
      result: 'refused',
      warnings: ['dependency gone'],
      revision_before: revision,
    });
    return nothingPlaced(refusedEdit(message));
  }

  function refuse(
    spec: RevitCreateSpec,
    result: Exclude<RevitOpsResult, { readonly status: 'ok' | 'busy' }>,
    again: () => void,
  ): string {
    const { key, label, dependsOn } = spec;
    state().dropGhost(key);
    const message = revitPlacementError(result, label) || revitStatusMessage(result, label);
    desk.note({
      kind: 'ops',
      op: 'revit.create',
      label,
      ids: dependsOn.map(Number),
      result: result.status === 'stale' ? 'refused' : 'failed',
      warnings: [message],
      revision_before: state().revision,
    });
    if (result.status === 'rejected') {
      desk.showFailure(label, message, { duration: REJECTED_TOAST_MS });
      showOtherWarnings(result.result, message);
    } else if (result.status === 'failed' && !isLostAnswer(result)) desk.showFailure(label, message);
    else {
      // Unless the tool has kept it, the user's drawing or text exists nowhere else. The offer to retry then stays
      // until it is answered.
      const duration = isUnseen(result) || isLostAnswer(result) ? Number.POSITIVE_INFINITY : LONG_TOAST_MS;
      const action = { label: 'Retry', onClick: again };
      desk.showFailure(label, message, { id: retryId(spec), duration, action });
    }
    return message;
  }

  return placements;
}
