import type { HelperElement } from '../../accessibility/helperRecords';
import { ToolError } from '../../toolError';
import type { FrameSize } from './frame';

/** An agent: the main agent of a run, or one of its subagents. */
export interface LeaseOwner {
  readonly run_id: string;
  readonly subagent_id?: string;
}

/** A window as the agent saw it in its last screenshot. */
export interface SeenWindow {
  readonly windowId: number;
  /** Null if they couldn’t be read. */
  readonly elements: readonly HelperElement[] | null;
}

/** A program that agents can control, and the agent that currently controls it. */
export interface AppLease {
  /** Name with which an agent requested the program. */
  query: string;
  /** Empty if unknown. */
  bundleId: string;
  name: string;
  /** 0 if unknown. */
  pid: number;
  /** Window that is captured. */
  windowId: number | null;
  /** The only window in which the agent may press controls. Null until the owner has received a screenshot. */
  seen: SeenWindow | null;
  frame: FrameSize | null;
  /** Scale of the last screenshot. */
  scale: number;
  owner: LeaseOwner | null;
  /** Time at which the owner last claimed the program. */
  touched_at: number;
}

export type ResolvedLease = Pick<AppLease, 'query' | 'bundleId' | 'name' | 'pid'>;

const STALE_MS = 30 * 60_000;
const SHORT_RUN_ID = 8;

export class AppLeases {
  /** Keyed by name. The same lease is stored under each name of its program. */
  readonly #leases = new Map<string, AppLease>();

  find(name: string): AppLease | undefined {
    return this.#leases.get(keyOf(name));
  }

  /** Returns the key of a program, which is the same for all of its names. */
  keyOf(name: string): string {
    const lease = this.find(name);
    return keyOf(lease?.bundleId || lease?.name || name);
  }

  /**
   * Returns the lease of a program that has just been found. There is only one for each program, so that
   * agents that use different names for it share the lease.
   */
  keep(found: ResolvedLease): AppLease {
    const isSame = ({ bundleId }: AppLease) =>
      !bundleId || !found.bundleId || keyOf(bundleId) === keyOf(found.bundleId);
    const known = namesOf(found)
      .map((name) => this.find(name))
      .find((lease) => lease && isSame(lease));
    const lease: AppLease = Object.assign(
      known ?? { ...found, windowId: null, seen: null, frame: null, scale: 0.6, owner: null, touched_at: 0 },
      found,
    );
    for (const name of namesOf(lease)) this.#leases.set(keyOf(name), lease);
    return lease;
  }

  /** Reserves the program for an agent for half an hour. Throws if another agent controls it. */
  claimAppLease(lease: AppLease, owner: LeaseOwner, tool: string): void {
    if (isHeldByAnother(lease, owner)) {
      throw new ToolError(
        'exec_failed',
        `${tool}: ${lease.name} is being driven by ${leaseOwnerText(lease.owner)}. Wait for it to call app_release or finish, or drive another app.`,
      );
    }
    if (!isSameOwner(lease.owner, owner)) lease.seen = null;
    lease.owner = owner;
    lease.touched_at = Date.now();
  }

  /** Releases the program. Throws if another agent controls it. */
  release(lease: AppLease, owner: LeaseOwner): void {
    if (isHeldByAnother(lease, owner)) {
      throw new ToolError(
        'exec_failed',
        `app_release: ${lease.name} is being driven by ${leaseOwnerText(lease.owner)}. Only that agent can release it; wait for it to finish, or drive another app.`,
      );
    }
    this.#forget((candidate) => candidate === lease);
  }

  /** Whether any agent controls a program. */
  get anyHeld(): boolean {
    return [...this.#leases.values()].some(isHeld);
  }

  readonly releaseRunLeases = (runId: string): void => {
    this.#forget(({ owner }) => owner?.run_id === runId);
  };

  #forget(isReleased: (lease: AppLease) => boolean): void {
    for (const [key, lease] of this.#leases) if (isReleased(lease)) this.#leases.delete(key);
  }
}

function keyOf(name: string): string {
  return name.trim().toLowerCase();
}

function namesOf({ bundleId, name, query }: ResolvedLease): readonly string[] {
  return [bundleId, name, query].filter((text) => text.trim() !== '');
}

type HeldLease = AppLease & { readonly owner: LeaseOwner };

function isHeld(lease: AppLease): lease is HeldLease {
  return lease.owner !== null && Date.now() - lease.touched_at <= STALE_MS;
}

function isHeldByAnother(lease: AppLease, owner: LeaseOwner): lease is HeldLease {
  return isHeld(lease) && !isSameOwner(lease.owner, owner);
}

function isSameOwner(a: LeaseOwner | null, b: LeaseOwner): boolean {
  return a?.run_id === b.run_id && (a.subagent_id ?? '') === (b.subagent_id ?? '');
}

function leaseOwnerText({ run_id, subagent_id }: LeaseOwner): string {
  const run = run_id.length > SHORT_RUN_ID ? `${run_id.slice(0, SHORT_RUN_ID)}…` : run_id;
  return subagent_id ? `subagent ${subagent_id} of run ${run}` : `the main agent of run ${run}`;
}
