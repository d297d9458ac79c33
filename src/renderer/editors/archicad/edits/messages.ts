import { toast } from 'sonner';
import type { ArchicadOpsOutcome } from '../../../../shared/cad/archicad/operations';
import { countLabel } from '../../kit/countLabel';

/** What became of an edit, for the person who made it. */
export function editResultMessage(outcome: ArchicadOpsOutcome, label: string): string {
  switch (outcome.status) {
    case 'ok': {
      const { failed, created } = outcome.result;
      const [first] = failed;
      if (first)
        return `${label}: Archicad refused ${countLabel(failed.length, 'element')} (${first.message})`;
      return created.length > 0 ? `${label}: ${countLabel(created.length, 'new element')}` : label;
    }
    case 'busy':
      return 'Dolva is working in this project; the edit waits until it finishes.';
    case 'stale': {
      const { length } = outcome.ids;
      if (length === 0) return `${label}: the project changed in Archicad; read it again first.`;
      const them = length === 1 ? 'it' : 'them';
      return `${label}: ${countLabel(length, 'element')} changed in Archicad since you selected ${them}.`;
    }
    case 'rejected':
      return `${label}: Archicad refused it (${outcome.message})`;
    case 'failed':
      return `${label} failed: ${outcome.message}`;
    default:
      return outcome.message;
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
