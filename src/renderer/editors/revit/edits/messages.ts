import { toast } from 'sonner';
import type {
  RevitOpOutcome,
  RevitOpsReply,
  RevitOpsResult,
  RevitWarning,
} from '../../../../shared/cad/revit/operations';
import { countLabel } from '../../../kit/text/text';
import { lostResponseMessage, refusedEdit } from '../../kit/edits/outcome';
import type { RevitOutcome } from '../editorTypes';

/** Messages about the results of edits in Revit. */

type Replied = Pick<RevitOpsReply, 'results' | 'warnings'> & { readonly failed_index?: number };

export function revitFailedResult({ results = [], failed_index }: Replied): RevitOpOutcome | undefined {
  const named = failed_index === undefined ? undefined : results[failed_index];
  return named ?? results.find(({ status, error }) => status === 'failed' || error !== undefined);
}

/** Returns the elements that would be deleted as well; undefined if Revit refused for another reason. */
export function revitCascadeIds({ error }: RevitOpOutcome): readonly number[] | undefined {
  const cascade = error?.detail?.cascade;
  const ids = Array.isArray(cascade) ? cascade.filter((id) => typeof id === 'number') : [];
  return error?.code === 'cascade_refused' || ids.length > 0 ? ids : undefined;
}

function revitReadbackMessage({ error }: RevitOpOutcome): string | undefined {
  if (error?.code !== 'check_failed') return undefined;
  const path = error.detail?.problems?.[0]?.path;
  return `Revit applied it but the readback differs ${path ? `at ${path}` : 'from what was expected'}`;
}

export function revitWarnings({ warnings = [], results = [] }: Replied): readonly string[] {
  const textOf = (warning: RevitWarning) => {
    if (typeof warning === 'string') return warning;
    return warning.code === 'on_sheet' ? '' : (warning.text ?? '');
  };
  const all = [...warnings, ...results.flatMap((result) => result.warnings ?? [])];
  return [...new Set(all.map(textOf).filter((text) => text !== ''))];
}

const SHOWN_WARNINGS = 3;

export function showRevitWarnings(title: string, warnings: readonly string[]): void {
  if (warnings.length === 0) return;
  toast.message(title, {
    description: warnings.slice(0, SHOWN_WARNINGS).join('\n'),
    descriptionClassName: 'whitespace-pre-line',
  });
}

/** Shows the warnings of Revit, except for the one already shown as the reason for its refusal. */
export const showOtherWarnings = (reply: Replied, shownMessage: string): void =>
  showRevitWarnings(
    'Revit warned',
    revitWarnings(reply).filter((warning) => warning !== shownMessage),
  );

const LOST_CODES: ReadonlySet<string> = new Set(['unreachable', 'timeout']);

/** Whether the response got lost, so that Revit may or may not have applied the edit. */
export const isLostAnswer = (result: RevitOpsResult): boolean =>
  result.status === 'unknown' || (result.status === 'failed' && LOST_CODES.has(result.code));

/** Whether Revit never processed the request. */
export const isUnseen = ({ status }: RevitOpsResult): boolean =>
  status === 'offline' || status === 'dialog' || status === 'unauthorized';

/** Converts a result into an outcome. `message` is the text that the user has already seen. */
export function revitOutcome(result: RevitOpsResult, message: string): RevitOutcome {
  if (result.status === 'ok') return { status: 'done', reply: result.result };
  if (result.status === 'busy') return { status: 'waiting' };
  if (isLostAnswer(result)) return { status: 'unknown', message };
  return refusedEdit(message, isUnseen(result));
}

const isOlderBridge = (result: RevitOpsResult) =>
  result.status === 'failed' && (result.code === 'not_implemented' || result.httpStatus === 501);

export function revitStatusMessage(result: RevitOpsResult, label: string): string {
  switch (result.status) {
    case 'ok':
      return `${label} applied`;
    case 'busy':
      return 'Dolva is working in this model';
    case 'offline':
      return result.message || 'The document is not open in a Revit with the Dolva bridge';
    case 'stale':
      return 'The model changed in Revit; try again';
    case 'rejected': {
      const failed = revitFailedResult(result.result);
      const cascade = failed && revitCascadeIds(failed);
      if (cascade) return `Revit would also delete ${countLabel(cascade.length, 'hosted element')}`;
      const reason = failed && (revitReadbackMessage(failed) ?? failed.error?.message);
      return reason || result.message || `${label} was rolled back`;
    }
    case 'dialog':
      return result.message || 'Revit is waiting in a dialog';
    case 'unauthorized':
      return result.message || 'Revit refused the connection from Dolva. Restart Revit, then try again.';
    case 'failed':
      if (isOlderBridge(result)) {
        return 'This Revit bridge does not implement this yet (it is an older phase). Reload the Dolva bridge in Revit, then try again.';
      }
      if (result.code === 'timeout') return `${result.message}. Check Revit for a dialog.`;
      if (isLostAnswer(result)) return lostResponseMessage('Revit', label);
      return result.message || `${label} failed`;
    case 'unknown':
      return lostResponseMessage('Revit', label);
  }
}

const UNSUPPORTED_KIND = 'Revit cannot make this kind of element from the editor yet; ask Dolva in the chat.';

/** Replacements for messages of Revit. The first match is used. */
const REVIT_WORDINGS: readonly (readonly [RegExp, string])[] = [
  [
    /can'?t cut instance out of (the )?wall|cannot cut instance/i,
    "Can't cut instance out of wall: the door or window does not fit in the wall.",
  ],
  [/instances? overlap|overlapping/i, 'Instances overlap: another door or window is in the way.'],
  [/not in a properly enclosed region|not enclosed/i, 'Room is not in a properly enclosed region.'],
  [/too short|short wall/i, 'The element is too short for Revit to make.'],
];

/** Returns a reason that fits a placement; undefined if the text of `revitStatusMessage` is sufficient. */
export function revitPlacementError(result: RevitOpsResult, label: string): string | undefined {
  if (result.status === 'failed') {
    if (isOlderBridge(result)) {
      return 'This Revit bridge implements an earlier phase; placing elements needs Phase 3. Reload the Dolva bridge in Revit.';
    }
    if (result.code === 'unsupported_kind') return UNSUPPORTED_KIND;
    const isAboutView = result.httpStatus === 400 && /view/i.test(result.message);
    return isAboutView ? `${label}: ${result.message}` : undefined;
  }
  const failed = result.status === 'rejected' ? revitFailedResult(result.result) : undefined;
  if (!failed?.error) return undefined;
  const { code, message = '', detail } = failed.error;
  switch (code) {
    case 'check_failed':
      return detail?.problems?.some(({ path }) => path?.startsWith('room.enclosed'))
        ? 'Room is not in a properly enclosed region: Revit rolled it back.'
        : revitReadbackMessage(failed);
    case 'unsupported_kind':
      return UNSUPPORTED_KIND;
    case 'unsupported_placement':
      return `This family cannot be placed that way (${message}). Face- and work-plane-hosted families: ask Dolva in the chat.`;
    case 'dependency_failed':
      return 'An element this placement relies on was not created, so nothing was placed.';
    case 'fitting_failed':
      return 'Revit could not make the fitting at the bend (the sizes or the angle do not suit a fitting of this type).';
    case 'not_found': {
      const candidates = detail?.candidates?.slice(0, 4) ?? [];
      const isPlain = /tag family|load family/i.test(message) || candidates.length === 0;
      return isPlain ? message : `${message}. Did you mean ${candidates.join(', ')}?`;
    }
    case 'cascade_refused':
      return message;
    default:
      return REVIT_WORDINGS.find(([wording]) => wording.test(message))?.[1];
  }
}
