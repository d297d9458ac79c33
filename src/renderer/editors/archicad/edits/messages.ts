import { toast } from 'sonner';
import type { ArchicadOpsOutcome, RefusedElement } from '../../../../shared/cad/archicad/operations';
import type { PlanDocument } from '../../../../shared/cad/plan';
import type { Owner } from '../../../../shared/lifecycle';
import { countLabel } from '../../../kit/text/text';
import { lostResponseMessage, refusedEdit } from '../../kit/edits/outcome';
import { type FailureOptions, showFailure } from '../../kit/edits/showFailure';
import type {
  ArchicadEditorState,
  ArchicadEditorStore,
  ArchicadEdits,
  ArchicadOutcome,
  EditSpec,
  PendingEdit,
} from '../editorTypes';
import { withOwnedIds } from '../geometry/openings';
import { activeView } from '../store/readers';
import { archicadUndoCan } from './labels';
import { elementTypesOf, forLaterRun, isOfProject, isTransformSpec, replacesShape } from './operations';

/** Statuses after which the edit was not attempted. */
const UNSEEN: ReadonlySet<ArchicadOpsOutcome['status']> = new Set(['offline', 'outdated', 'dialog']);

const isLost = (answer: ArchicadOpsOutcome) =>
  answer.status === 'unknown' || (answer.status === 'failed' && answer.code === 'timeout');

export function archicadOutcome(answer: ArchicadOpsOutcome, label: string): ArchicadOutcome {
  if (answer.status === 'busy') return { status: 'waiting' };
  const message = editResultMessage(answer, label);
  if (answer.status === 'ok') {
    const { result: reply } = answer;
    return reply.failed.length === 0
      ? { status: 'done', reply }
      : { status: 'partly', reply, refused: reply.failed.map(({ id }) => id) };
  }
  return isLost(answer) ? { status: 'unknown', message } : refusedEdit(message, UNSEEN.has(answer.status));
}

/** Returns the result of an edit as a message for the user. */
export function editResultMessage(answer: ArchicadOpsOutcome, label: string): string {
  switch (answer.status) {
    case 'ok': {
      const { failed, created } = answer.result;
      const [first] = failed;
      if (first && failed.every(({ isHeldBack }) => isHeldBack)) return `${label}: ${first.message}.`;
      if (first) {
        const count = new Set(failed.map(({ id }) => id)).size;
        return `${label}: Archicad refused ${countLabel(count, 'element')} (${refusalReasons(failed)})`;
      }
      return created.length > 0 ? `${label}: ${countLabel(created.length, 'new element')}` : label;
    }
    case 'busy':
      return 'Dolva is working in this project; the edit waits until it finishes.';
    case 'stale': {
      const { length } = answer.ids;
      if (length === 0) return `${label}: the project changed in Archicad; read it again first.`;
      const pronoun = length === 1 ? 'it' : 'them';
      return `${label}: ${countLabel(length, 'element')} changed in Archicad since you selected ${pronoun}.`;
    }
    case 'rejected':
      if (answer.failed.length > 0 && answer.failed.every(({ isHeldBack }) => isHeldBack)) {
        return `${label}: ${answer.message}.`;
      }
      return `${label}: Archicad refused it (${refusalReasons(answer.failed) || answer.message})`;
    case 'unknown':
      return answer.message || lostResponseMessage('Archicad', label);
    case 'failed':
      if (isLost(answer)) return lostResponseMessage('Archicad', label);
      return `${label} failed: ${answer.message}`;
    default:
      return answer.message;
  }
}

/**
 * Returns the reasons with their numbers of elements, such as "1: It is locked; 2: It is in a hotlink". An
 * element that was refused several times, once for each changed setting, counts once.
 */
function refusalReasons(failed: readonly RefusedElement[]): string {
  const reasonById = new Map<string, string>();
  for (const { id, message } of failed) if (!reasonById.has(id)) reasonById.set(id, message);
  const counts = new Map<string, number>();
  for (const message of reasonById.values()) counts.set(message, (counts.get(message) ?? 0) + 1);
  const [only, ...others] = counts.keys();
  if (others.length === 0) return only ?? '';
  return [...counts].map(([message, count]) => `${count}: ${message}`).join('; ');
}

/** Shows warnings until the user closes them, because they appear nowhere else. */
export function warnEditProblems(title: string, warnings: readonly string[] = []): void {
  if (warnings.length === 0) return;
  const description = warnings.map((warning) => `• ${warning}`).join('\n');
  toast.warning(title, {
    description,
    descriptionClassName: 'whitespace-pre-line',
    duration: Number.POSITIVE_INFINITY,
    closeButton: true,
  });
}

export interface EditedDocument {
  readonly store: ArchicadEditorStore;
  /** Ends when the document's tab closes. */
  readonly owner: Owner;
  /** Runs the actions that a message offers. */
  readonly edits: ArchicadEdits;
}

/** Tells the user what an edit did not do, and offers a remedy: to retry it or to reserve its elements. */
export function reportEditProblems(
  { store, owner, edits }: EditedDocument,
  {
    spec,
    ids,
    databaseId,
    revision: seen,
    stories,
  }: Pick<PendingEdit, 'spec' | 'ids' | 'databaseId' | 'stories'> & Partial<Pick<PendingEdit, 'revision'>>,
  label: string,
  answer: ArchicadOpsOutcome,
  /** Whether the edit stays in the queue if Archicad has not received it. */
  isQueued: boolean,
): void {
  const { src, teamwork } = store.getState();
  const report = (options: FailureOptions) =>
    showFailure({ document: owner, src, label }, editResultMessage(answer, label), options);
  const reserveAction = (failed: readonly RefusedElement[]): FailureOptions => {
    const refused = spec.op === 'create' ? (spec.hostIds ?? []) : failed.map(({ id }) => id);
    const isReservation = spec.op === 'ac.reserve' || spec.op === 'ac.release';
    if (!teamwork || isReservation || failed.length === 0 || refused.length === 0) return {};
    const onClick = () => void edits.runEdit({ op: 'ac.reserve' }, refused);
    return { action: { label: 'Reserve them first', onClick } };
  };
  if (answer.status === 'ok') {
    const { failed, warnings } = answer.result;
    if (spec.op !== 'create') warnEditProblems(label, warnings);
    else if (warnings?.[0]) toast.warning(`${label}: ${warnings[0]}`);
    if (failed.length > 0) report({ kind: 'warning', ...reserveAction(failed) });
    return;
  }
  const outcome = archicadOutcome(answer, label);
  if (outcome.status === 'waiting' || isShownByCaller(spec)) return;
  // The message stays until the user responds, because the edit is stored nowhere else.
  const untilAnswered = { duration: Number.POSITIVE_INFINITY };
  const reportWithRetry = (again: EditSpec, options: FailureOptions) => {
    const run = (revision?: string | null) => {
      if (again.op === 'create') void edits.runCreate(again, databaseId, stories);
      else void edits.runEdit(again, ids, databaseId, revision, stories);
    };
    const onClick = () => {
      if (again.op === 'ac.delete') askToDelete(store, ids, run);
      // Refused if others have changed the shape since, because it would replace theirs.
      else run(replacesShape(again) ? seen : undefined);
    };
    report({ ...options, action: { label: 'Retry', onClick } });
  };
  if (answer.status === 'stale' && !replacesShape(spec) && (isQueued || isStoredNowhere(spec))) {
    // Users quickly repeat a drag or a deletion by hand, and Retry would then run it again.
    const isGesture = isTransformSpec(spec) || spec.op === 'ac.delete';
    reportWithRetry(forLaterRun(spec), isGesture ? {} : untilAnswered);
  } else if (!isQueued && outcome.status === 'refused' && outcome.isUnseen && isStoredNowhere(spec)) {
    reportWithRetry(spec, untilAnswered);
  } else if (outcome.status === 'unknown' || answer.status === 'stale') report(untilAnswered);
  else report(reserveAction(answer.status === 'rejected' ? answer.failed : []));
}

export const isShownByCaller = (spec: EditSpec): boolean =>
  spec.op === 'batch' && spec.isShownByCaller === true;

/**
 * Whether the user would have to draw or enter the edit again. Dialogs about the project stay open until
 * their edit is done, except for the Story Settings.
 */
const isStoredNowhere = (spec: EditSpec): boolean =>
  spec.op === 'ac.stories' || (!isOfProject(spec) && !('isKept' in spec && spec.isKept === true));

/** `onConfirm` is called with the revision that the user saw when asked. */
export function askToDelete(
  store: ArchicadEditorStore,
  ids: readonly string[],
  onConfirm: (revision: string | null | undefined) => void,
): void {
  const state = store.getState();
  const { plan, ask, live } = state;
  const hasWorksheet = [...elementTypesOf(plan, ids).values()].includes('Worksheet');
  const warning = hasWorksheet
    ? 'The worksheet goes with its marker, with everything drawn in it. Dolva cannot undo this'
    : 'Dolva cannot undo deleting elements';
  ask({
    title: ids.length === 1 ? 'Delete this element?' : `Delete ${ids.length} elements?`,
    description: `${storiesOutOfView(state, ids)}${openingsDeletedWith(plan, ids)}${warning}. ${archicadUndoCan()}.`,
    confirmLabel: 'Delete',
    destructive: true,
    onConfirm: () => onConfirm(live?.revision),
  });
}

/** Returns a sentence about the doors and windows in the deleted walls, or an empty text if there are none. */
function openingsDeletedWith(plan: PlanDocument | null, ids: readonly string[]): string {
  const elements = plan?.elements ?? [];
  const types = [...elementTypesOf(plan, [...withOwnedIds(elements, ids)])].flatMap(([id, type]) =>
    (type === 'Door' || type === 'Window') && !ids.includes(id) ? [type.toLowerCase()] : [],
  );
  const [first] = types;
  if (first === undefined) return '';
  const goes = types.length === 1 ? `1 ${first} goes` : `${types.length} doors and windows go`;
  return `${goes} with ${ids.length === 1 ? 'it' : 'them'}. `;
}

/**
 * Returns a sentence that names the stories of the elements if the user doesn't see all of them in the active
 * view, otherwise an empty text. Elements stay selected when another view opens.
 */
function storiesOutOfView(state: ArchicadEditorState, ids: readonly string[]): string {
  const { plan } = state;
  const view = activeView(state);
  if (!plan || view?.kind === '3d') return '';
  const chosen = new Set(ids);
  const stories = plan.elements.filter(({ guid }) => chosen.has(guid)).map(({ story }) => story);
  const shown = view?.kind === 'plan' ? view.story : null;
  if (stories.every((story) => story === shown)) return '';
  const parts = plan.stories.flatMap(({ index, name }) => {
    const { length } = stories.filter((story) => story === index);
    return length === 0 ? [] : [`${countLabel(length, 'element')} on “${name}”`];
  });
  return parts.length === 0 ? '' : `${parts.join(', ')}. `;
}
