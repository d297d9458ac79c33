import { toast } from 'sonner';
import type {
  ArchicadOpsOutcome,
  ArchicadOpsResult,
  RefusedElement,
} from '../../../../shared/cad/archicad/operations';
import { Owner, type Stop } from '../../../../shared/lifecycle';
import { EditQueue } from '../../kit/edits/EditQueue';
import { placementStatus, refusedEdit, replyOf } from '../../kit/edits/outcome';
import { type FailureOptions, tellFailure } from '../../kit/edits/tellFailure';
import type {
  ArchicadEditorStore,
  ArchicadEdits,
  ArchicadOutcome,
  CreateResult,
  CreateSpec,
  EditSpec,
  PendingEdit,
} from '../editorTypes';
import { dropOwnedIds } from '../geometry/openings';
import { activeDatabaseId, liveWriteBlock, planOfDatabase } from '../store/readers';
import { digestOfElements, sendAfterRestart } from './afterRestart';
import { movedBy } from './ahead';
import { createHistory } from './history';
import { archicadUndoCan, editLabel } from './labels';
import { archicadOutcome, editResultMessage, warnEditProblems } from './messages';
import { applyOpeningRules } from './openingRules';
import type { OpeningOffsets } from './openingSlides';
import { elementTypesOf, isOfProject, isTransformSpec, operationsOf, specNeedsElements } from './operations';
import { remapSelection } from './remapSelection';
import { renewedEdit } from './renewedEdit';

type Ids = readonly string[];

const MOVE_HOLD_MS = 10_000;
const GHOST_KEEP_MS = 20_000;
const MAX_PENDING_CREATES = 8;
const WORKSHEET_EMPTY_NOTICE =
  'The new worksheet is empty: the Archicad plugin cannot copy the drawing into it.';

/** Sends the edits of one tab, and shows what they do before Archicad has answered. */
export function createArchicadEdits(store: ArchicadEditorStore): ArchicadEdits & { readonly end: Stop } {
  const state = () => store.getState();
  const { src } = state();
  const owner = new Owner(`edits of ${src}`);
  const ending = new AbortController();
  owner.own(() => ending.abort());
  const timers = new Set<ReturnType<typeof setTimeout>>();
  owner.own(() => timers.forEach(clearTimeout));
  const later = (ms: number, run: () => void) => {
    const timer = setTimeout(() => {
      timers.delete(timer);
      run();
    }, ms);
    timers.add(timer);
  };

  const planOfEdit = (databaseId: string | null) =>
    databaseId === null ? state().plan : planOfDatabase(state(), databaseId);

  /** The queue keeps by itself what Archicad has not looked at. */
  async function attempt(edit: PendingEdit, isQueued = false): Promise<ArchicadOutcome> {
    const { spec, ids, databaseId, revision } = edit;
    const { live, selected: selectedBefore } = state();
    // Of what the edit is for, which need not be what is shown by now.
    const plan = planOfEdit(databaseId);
    const acting = isTransformSpec(spec) && plan ? dropOwnedIds(plan, ids) : ids;
    const refuse = (message: string, isUnseen = false) => {
      toast.message(message);
      return refusedEdit(message, isUnseen);
    };
    if (specNeedsElements(spec) && acting.length === 0) return refuse('Select elements first.');
    const label = editLabel(spec, acting);
    const writeBlock = liveWriteBlock(live);
    if (writeBlock !== null) return refuse(`${label}: ${writeBlock}`, true);
    if (live?.agentBusy) return { became: 'waiting' };
    const rules = plan ? applyOpeningRules(plan, spec, ids) : {};
    if (rules.refusal) return refuse(rules.refusal);
    const types = elementTypesOf(plan, acting);
    const operations = rules.operations ?? operationsOf(spec, acting, types);
    if (operations.length === 0) return refuse(`${label}: nothing to change for these elements.`);

    drawAhead(spec, ids, rules.offsets);
    const inFlight = spec.op === 'create' ? [`create:${spec.key}`, ...ids] : ids;
    state().beginOp(inFlight);
    const isCopy = isCopyEdit(spec);
    if (isCopy) state().holdSelectionEcho(null);
    let answer: ArchicadOpsOutcome;
    const send = (expected: string | null) =>
      dolva.archicad.ops(src, {
        key: crypto.randomUUID(),
        label,
        expected: { revision: expected },
        operations,
        ...(databaseId !== null && { databaseId }),
      });
    try {
      answer = await send(revision);
      if (answer.status === 'stale' && answer.ids.length === 0 && edit.digest != null) {
        answer = (await sendAfterRestart(edit, state, send, ending.signal)) ?? answer;
      }
    } catch (error) {
      console.error('An edit got no answer', error);
      answer = { status: 'unknown', message: '' };
    } finally {
      state().endOp(inFlight);
    }

    const outcome = archicadOutcome(answer, label);
    const tell = (options: FailureOptions) =>
      tellFailure({ document: owner, src, label }, editResultMessage(answer, label), options);
    if (isCopy) selectCopies(spec, replyOf(outcome)?.created ?? []);
    if (answer.status === 'ok') {
      const { result } = answer;
      remapSelection(store, result.replaced, selectedBefore);
      settle(spec, types, databaseId, result, label);
      if (result.failed.length > 0) {
        tell({ kind: 'warning', ...reserveAction(spec, result.failed) });
      }
    } else {
      takeBack(spec, ids);
      if (outcome.became === 'waiting') return outcome;
      // Until it is answered: the edit is nowhere else.
      const untilAnswered = { duration: Number.POSITIVE_INFINITY, closeButton: true };
      const tellWithRetry = (again: EditSpec) => {
        const run = () => {
          if (again.op === 'create') void edits.runCreate(again, databaseId);
          else void edits.runEdit(again, ids, databaseId);
        };
        const onClick = () => (again.op === 'ac.delete' ? askToDelete(ids, run) : run());
        tell({ ...untilAnswered, action: { label: 'Retry', onClick } });
      };
      if (answer.status === 'stale') tellWithRetry(withoutKeepSelection(spec));
      else if (!isQueued && outcome.became === 'refused' && outcome.isUnseen && isNowhereElse(spec)) {
        tellWithRetry(spec);
      } else if (outcome.became === 'unknown') tell(untilAnswered);
      else tell(reserveAction(spec, answer.status === 'rejected' ? answer.failed : []));
    }
    return outcome;
  }

  function drawAhead(spec: EditSpec, ids: Ids, offsets: OpeningOffsets | undefined): void {
    const until = Date.now() + MOVE_HOLD_MS;
    const moved = movedBy(spec, ids, until, offsets);
    if (spec.op === 'ac.delete') state().hide(ids);
    else if (moved) state().setMoved(moved);
    else return;
    // Should no patch ever come, the plan tells what is there.
    later(MOVE_HOLD_MS + 50, () => {
      if ((state().moved?.until ?? Number.POSITIVE_INFINITY) <= Date.now()) state().setMoved(null);
      if (spec.op === 'ac.delete') state().unhide(ids);
    });
  }

  function takeBack(spec: EditSpec, ids: Ids): void {
    if (spec.op === 'ac.delete') state().unhide(ids);
    if (state().moved?.ids.some((id) => ids.includes(id))) state().setMoved(null);
  }

  function selectCopies(spec: EditSpec, created: Ids): void {
    const { selected, holdSelectionEcho, setSelected } = state();
    const keeps = created.length === 0 || ('keepSelection' in spec && spec.keepSelection === true);
    holdSelectionEcho(keeps ? [...selected, ...created] : created);
    if (!keeps) setSelected(created);
  }

  function settle(
    spec: EditSpec,
    types: ReadonlyMap<string, string>,
    databaseId: string | null,
    { created, failed, warnings, undo }: ArchicadOpsResult,
    label: string,
  ): void {
    const actions = state();
    actions.setUndo(undo);
    if (spec.op === 'create') {
      if (created.length > 0) {
        actions.settleGhost(spec.key, created);
        later(GHOST_KEEP_MS, () => state().dropGhost(spec.key));
        if (spec.kind === 'Worksheet') actions.setCanvasNotice(WORKSHEET_EMPTY_NOTICE);
      } else actions.dropGhost(spec.key);
      if (warnings?.[0]) toast.warning(`${label}: ${warnings[0]}`);
    } else warnEditProblems(label, warnings);

    const changesNavigator =
      spec.op.startsWith('ac.nav.') ||
      (spec.op === 'create' && spec.kind === 'Worksheet') ||
      (spec.op === 'ac.delete' && [...types.values()].includes('Worksheet'));
    if (changesNavigator) actions.bumpNavRevision();
    if (databaseId !== null) actions.staleDatabase(databaseId);
    if (spec.op === 'ac.reserve' || spec.op === 'ac.release') actions.bumpReservations();
    if (failed.length > 0) {
      if (spec.op === 'ac.delete') actions.unhide(failed.map(({ id }) => id));
      if (isTransformSpec(spec)) state().setMoved(null);
    }
    if (isTransformSpec(spec)) {
      // Repeated, it is for whatever is selected by then.
      const { ids, keepSelection, ...lastTransform } = spec;
      actions.setLastTransform(lastTransform);
    }
  }

  function askToDelete(ids: Ids, onConfirm: () => void): void {
    const { plan, ask } = state();
    const hasWorksheet = [...elementTypesOf(plan, ids).values()].includes('Worksheet');
    const what = hasWorksheet
      ? 'The worksheet goes with its marker, with everything drawn in it. Dolva cannot undo this'
      : 'Dolva cannot undo deleting elements';
    ask({
      title: ids.length === 1 ? 'Delete this element?' : `Delete ${ids.length} elements?`,
      description: `${what}. ${archicadUndoCan()}.`,
      confirmLabel: 'Delete',
      destructive: true,
      onConfirm,
    });
  }

  function reserveAction(spec: EditSpec, failed: readonly RefusedElement[]) {
    const ids = spec.op === 'create' ? (spec.hostIds ?? []) : failed.map(({ id }) => id);
    const helps = spec.op !== 'ac.reserve' && spec.op !== 'ac.release' && failed.length > 0 && ids.length > 0;
    if (!state().teamwork || !helps) return {};
    const onClick = () => void edits.runEdit({ op: 'ac.reserve' }, ids);
    return { action: { label: 'Reserve them first', onClick } };
  }

  const queue = new EditQueue<PendingEdit>({
    src,
    hasKeys: false,
    show: state().setPending,
    renew: renewedEdit,
    canSend: () => !liveWriteBlock(state().live) && !state().live?.agentBusy,
    send: async (edit) => {
      const { spec } = edit;
      if (spec.op === 'create') state().addGhost(ghostOf(spec));
      const outcome = await attempt(edit, true);
      if (spec.op === 'create' && !replyOf(outcome)) state().dropGhost(spec.key);
      return outcome;
    },
  });
  owner.own(queue.end);

  let creating = 0;
  let lastCreation: Promise<unknown> = Promise.resolve();
  const history = createHistory(store);

  const edits: ArchicadEdits & { readonly end: Stop } = {
    ...history,
    async runEdit(
      spec,
      ids = ownIds(spec) ?? state().selected,
      databaseId = isOfProject(spec) ? null : activeDatabaseId(state()),
    ) {
      const revision = state().live?.revision ?? null;
      const [id, label] = [crypto.randomUUID(), editLabel(spec, ids)];
      const edit: PendingEdit = { id, label, createdAt: Date.now(), spec, ids, databaseId, revision };
      const plan = planOfEdit(databaseId);
      const outcome = await attempt(edit);
      if (outcome.became === 'waiting') {
        queue.hold({ ...edit, spec: withoutKeepSelection(spec), digest: digestOfElements(plan, edit) });
      }
      return outcome;
    },
    async runCreate(spec, databaseId = activeDatabaseId(state())) {
      const writeBlock = liveWriteBlock(state().live);
      if (writeBlock !== null || creating >= MAX_PENDING_CREATES) {
        const label = editLabel(spec, []);
        const message = `${label}: ${writeBlock ?? 'Archicad is still placing what you drew: wait a moment.'}`;
        toast.message(message);
        return { status: 'failed', created: [], outcome: refusedEdit(message, true) };
      }
      state().addGhost(ghostOf(spec));
      creating++;
      // One after the other, so that Archicad gets them in the order in which they were drawn.
      const creation = lastCreation.then(() => edits.runEdit(spec, spec.hostIds ?? [], databaseId));
      lastCreation = creation.catch(() => {});
      try {
        return creationResult(spec, await creation);
      } finally {
        creating--;
      }
    },
    deleteSelection() {
      const { selected } = state();
      if (selected.length > 0) askToDelete(selected, () => void edits.runEdit({ op: 'ac.delete' }, selected));
    },
    applyPending: () => queue.apply(),
    discardPending: () => queue.discard(),
    end: owner.end,
  };

  function creationResult(spec: CreateSpec, outcome: ArchicadOutcome): CreateResult {
    const reply = replyOf(outcome);
    if (!reply) state().dropGhost(spec.key);
    const created = reply?.createdByOp[0] ?? reply?.created ?? [];
    return { status: placementStatus(outcome), created, outcome };
  }

  owner.own(
    store.subscribe((now, before) => {
      if (now.lastEvent !== before.lastEvent) void history.readUndo();
      queue.offer();
    }),
  );
  void history.readUndo();
  return edits;
}

const ghostOf = ({ key, story, ghost: shapes }: CreateSpec) => ({
  key,
  story,
  shapes,
  created: null,
  queued: false,
});

/**
 * Nobody should have to draw or enter it anew. Dialogs about the project stay open until it is done, but for that of
 * the stories.
 */
const isNowhereElse = (spec: EditSpec): boolean =>
  spec.op === 'ac.stories' || (!isOfProject(spec) && !('isKept' in spec && spec.isKept === true));

const ownIds = (spec: EditSpec): Ids | undefined => ('ids' in spec ? spec.ids : undefined);

function isCopyEdit(spec: EditSpec): boolean {
  if (spec.op === 'batch') return spec.specs.some(isCopyEdit);
  if (spec.op === 'ac.paste') return !spec.cut;
  return isTransformSpec(spec) && (spec.op === 'ac.multiply' || spec.copy === true);
}

function withoutKeepSelection(spec: EditSpec): EditSpec {
  if (!('keepSelection' in spec)) return spec;
  const { keepSelection, ...rest } = spec;
  return rest;
}
