import { toast } from 'sonner';
import type { ArchicadOpsOutcome } from '../../../../shared/cad/archicad/operations';
import { countLabel } from '../../../kit/text';
import { lostAnswerMessage } from '../../kit/edits/lostAnswer';
import { refusedEdit } from '../../kit/edits/outcome';
import type { ArchicadOutcome } from '../editorTypes';

/** Answers that mean that nothing has been tried. */
const UNSEEN: ReadonlySet<ArchicadOpsOutcome['status']> = new Set(['offline', 'outdated', 'dialog']);

const isLost = (answer: ArchicadOpsOutcome) =>
  answer.status === 'unknown' || (answer.status === 'failed' && answer.code === 'timeout');

export function archicadOutcome(answer: ArchicadOpsOutcome, label: string): ArchicadOutcome {
  if (answer.status === 'busy') return { became: 'waiting' };
  const message = editResultMessage(answer, label);
  if (answer.status === 'ok') {
    const { result: reply } = answer;
    return reply.failed.length === 0
      ? { became: 'done', reply }
      : { became: 'partly', reply, refused: reply.failed };
  }
  return isLost(answer) ? { became: 'unknown', message } : refusedEdit(message, UNSEEN.has(answer.status));
}

/** What became of an edit, for the person who made it. */
export function editResultMessage(answer: ArchicadOpsOutcome, label: string): string {
  switch (answer.status) {
    case 'ok': {
      const { failed, created } = answer.result;
      const [first] = failed;
      if (first && failed.every(({ isHeldBack }) => isHeldBack)) return `${label}: ${first.message}.`;
      if (first)
        return `${label}: Archicad refused ${countLabel(failed.length, 'element')} (${first.message})`;
      return created.length > 0 ? `${label}: ${countLabel(created.length, 'new element')}` : label;
    }
    case 'busy':
      return 'Dolva is working in this project; the edit waits until it finishes.';
    case 'stale': {
      const { length } = answer.ids;
      if (length === 0) return `${label}: the project changed in Archicad; read it again first.`;
      const them = length === 1 ? 'it' : 'them';
      return `${label}: ${countLabel(length, 'element')} changed in Archicad since you selected ${them}.`;
    }
    case 'rejected':
      if (answer.failed.length > 0 && answer.failed.every(({ isHeldBack }) => isHeldBack)) {
        return `${label}: ${answer.message}.`;
      }
      return `${label}: Archicad refused it (${answer.message})`;
    case 'unknown':
      return answer.message || lostAnswerMessage('Archicad', label);
    case 'failed':
      if (isLost(answer)) return lostAnswerMessage('Archicad', label);
      return `${label} failed: ${answer.message}`;
    default:
      return answer.message;
  }
}

/** Stays until it is closed: nobody else will tell that something is missing. */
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
