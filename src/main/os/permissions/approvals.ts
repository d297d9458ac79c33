import { randomUUID } from 'node:crypto';
import type { LocalApprovalRequest } from '../../../shared/records/tools';
import type { ShellWindow } from '../../../shell/shell';

/** Questions that the core asks the user, shown in the run that needs the answer. */
export interface Approvals {
  requestApproval(
    window: ShellWindow,
    request: Omit<LocalApprovalRequest, 'id'>,
  ): { readonly id: string; readonly response: Promise<boolean> };
  /** Passes on the user's answer. It is ignored if the question has already been settled. */
  answerApproval(id: string, approved: boolean): void;
  /** Answers a question in place of the user, and informs the page. */
  settleApproval(id: string, approved: boolean, window: ShellWindow): void;
}

export function createApprovals(): Approvals {
  const waiting = new Map<string, (approved: boolean) => void>();
  const answerApproval = (id: string, approved: boolean) => {
    waiting.get(id)?.(approved);
    waiting.delete(id);
  };
  return {
    requestApproval(window, request) {
      const id = randomUUID();
      const response = new Promise<boolean>((resolve) => waiting.set(id, resolve));
      window.page.push('APPROVAL_REQUEST', { id, ...request });
      return { id, response };
    },
    answerApproval,
    settleApproval(id, approved, window) {
      answerApproval(id, approved);
      window.page.push('APPROVAL_SETTLED', { id, approved });
    },
  };
}
