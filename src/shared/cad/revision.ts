/**
 * Identifies the state of a document as "session.counter.digest". A session begins whenever the document is
 * opened, and the counter increases with every change in it. Revisions of different sessions can't be
 * compared, and neither can `null` or any other text.
 */
export interface Revision {
  readonly session: string;
  readonly counter: number;
}

/** Changes that a patch contains. A view that covers `from` also covers `to` after the patch. */
export interface PatchReach {
  readonly from: string | null;
  readonly to: string | null;
}

/** Returns null for a revision that can't be compared. */
export function parseRevision(revision: string | null | undefined): Revision | null {
  const [, session, counter] = /^(.+?)\.(\d+)(?:\.[^.]*)?$/.exec(revision ?? '') ?? [];
  // Archicad's journal writes "offline" in place of the session while there is none.
  return session === undefined || session === 'offline' ? null : { session, counter: Number(counter) };
}

/** Returns null for a revision that can't be compared. */
export const sessionOf = (revision: string | null | undefined): string | null =>
  parseRevision(revision)?.session ?? null;

/** Formats a revision for programs that report only the session and the counter. */
export const revisionText = ({ session, counter }: Revision): string =>
  `${session.replaceAll('.', '-')}.${counter}`;

/** Whether `revision` includes every change that `other` includes. */
export function covers(revision: string | null | undefined, other: string | null | undefined): boolean {
  const parsed = parseRevision(revision);
  const parsedOther = parseRevision(other);
  return (
    parsed !== null &&
    parsedOther !== null &&
    parsed.session === parsedOther.session &&
    parsed.counter >= parsedOther.counter
  );
}

/** Whether `revision` lacks changes that `other` includes. False if they can't be compared. */
export const lacksChanges = (
  revision: string | null | undefined,
  other: string | null | undefined,
): boolean => covers(other, revision) && !covers(revision, other);

/**
 * Whether a revision includes changes that `known` lacks. A revision that can't be compared counts as newer.
 */
export const isNewerRevision = (known: string | null, revision: string | null | undefined): boolean =>
  Boolean(revision) && revision !== known && !covers(known, revision);

/**
 * Returns the revision of a plan after a patch. A plan older than the patch's `from` also takes its elements,
 * but keeps its own revision.
 */
export const patchedRevision = (
  revision: string | null | undefined,
  { from, to }: PatchReach,
): string | null => (covers(revision, from) && covers(to, revision) ? to : (revision ?? null));

/**
 * Whether a plan at `revision` can take the elements of a patch. Elements of a patch that is older than the
 * plan would overwrite newer ones.
 */
export function canTakePatch(revision: string | null | undefined, { to }: PatchReach): boolean {
  const plan = parseRevision(revision);
  const patch = parseRevision(to);
  return !plan || !patch || (plan.session === patch.session && plan.counter <= patch.counter);
}

/** Returns the first revision of the session. */
export function sessionStart(revision: string): string | null {
  const known = parseRevision(revision);
  return known && revisionText({ ...known, counter: 0 });
}
