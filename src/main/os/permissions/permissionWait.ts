import { Owner } from '../../../shared/lifecycle';
import type { LocalApprovalRequest } from '../../../shared/records/tools';
import type { ShellWindow } from '../../../shell/shell';
import type { Approvals } from './approvals';

export type WaitResult = 'granted' | 'declined' | 'timeout' | 'cancelled';

/** Asks the user for a permission, and ends as soon as the system reports that it is granted. */
export interface PermissionWait {
  readonly request: Omit<LocalApprovalRequest, 'id'>;
  readonly ended: Promise<WaitResult>;
  /** Ends the wait. Further calls are ignored. */
  finish(result: WaitResult): void;
  /** Checks the permission immediately, without waiting for the next interval. */
  poke(): void;
}

const PATIENCE_MS = 180_000;

export function startPermissionWait({
  window,
  request,
  approvals,
  pollMs,
  isPresent,
}: {
  readonly window: ShellWindow;
  readonly request: Omit<LocalApprovalRequest, 'id'>;
  readonly approvals: Approvals;
  readonly pollMs: number;
  readonly isPresent: () => Promise<boolean>;
}): PermissionWait {
  const owner = new Owner('permission wait');
  let resolve = (_result: WaitResult) => {};
  const ended = new Promise<WaitResult>((resolveEnded) => {
    resolve = resolveEnded;
  });
  let isChecking = false;

  bringForward(window);
  const { id, response } = approvals.requestApproval(window, request);

  const finish = (result: WaitResult) => {
    if (owner.ended) return;
    owner.end();
    // The page already knows that the user has declined.
    if (result !== 'declined') approvals.settleApproval(id, result === 'granted', window);
    resolve(result);
  };
  const poke = async () => {
    if (isChecking || owner.ended) return;
    isChecking = true;
    if (await isPresent()) finish('granted');
    isChecking = false;
  };

  const poll = setInterval(poke, pollMs);
  owner.own(() => clearInterval(poll));
  const patience = setTimeout(finish, PATIENCE_MS, 'timeout');
  owner.own(() => clearTimeout(patience));
  // Other runs may share this wait, but their windows don't show the question.
  owner.own(window.onClosed.once(() => finish('cancelled')));
  // If the user approves, the wait continues, because only the system can grant the permission.
  void response.then((approved) => approved || finish('declined'));

  return { request, ended, finish, poke };
}

function bringForward(window: ShellWindow): void {
  if (window.state === 'minimized') window.restore();
  window.show();
  window.focus();
}
