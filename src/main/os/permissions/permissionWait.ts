import { Owner } from '../../../shared/lifecycle';
import type { LocalApprovalRequest } from '../../../shared/records/tools';
import type { ShellWindow } from '../../../shell/shell';
import type { Approvals } from './approvals';

export type WaitResult = 'granted' | 'declined' | 'timeout' | 'cancelled';

/** Asks the user to bring a permission, and ends as soon as the system reports it. */
export interface PermissionWait {
  readonly request: Omit<LocalApprovalRequest, 'id'>;
  readonly ended: Promise<WaitResult>;
  /** Only the first call counts. */
  finish(result: WaitResult): void;
  /** Looks now, whatever the interval. */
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
    // The page knows of its own refusal.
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
  // Other runs may share this wait, and would see no question any more.
  owner.own(window.onClosed.once(() => finish('cancelled')));
  // A "yes" of the user's brings nothing by itself.
  void response.then((approved) => approved || finish('declined'));

  return { request, ended, finish, poke };
}

function bringForward(window: ShellWindow): void {
  if (window.state === 'minimized') window.restore();
  window.show();
  window.focus();
}
