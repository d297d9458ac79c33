/**
 * A revision says where a document stands: "session.counter.digest". Each opening of the document begins a session, in
 * which every change counts. Revisions of different sessions can't be compared, and `null` or another form can't be
 * compared with anything.
 */
export interface Revision {
  readonly session: string;
  readonly counter: number;
}

/** The span of changes that a patch brings: whoever has everything up to `from` has everything up to `to` after it. */
export interface PatchReach {
  readonly from: string | null;
  readonly to: string | null;
}

/** Returns null for a revision that can't be compared. */
export function parseRevision(revision: string | null | undefined): Revision | null {
  const [, session, counter] = /^(.+?)\.(\d+)(?:\.[^.]*)?$/.exec(revision ?? '') ?? [];
  // Archicad's journal writes "offline" in place of the session while it has none.
  return session === undefined || session === 'offline' ? null : { session, counter: Number(counter) };
}

/** The same form, for programs that report session and counter by themselves. */
export const revisionText = ({ session, counter }: Revision): string =>
  `${session.replaceAll('.', '-')}.${counter}`;

/** Whether everything that had happened by `other` had also happened by `revision`. */
export function covers(revision: string | null | undefined, other: string | null | undefined): boolean {
  const one = parseRevision(revision);
  const two = parseRevision(other);
  return one !== null && two !== null && one.session === two.session && one.counter >= two.counter;
}

/** Whether a revision tells of something that `known` lacks. One that can't be compared counts as newer. */
export const isNewerRevision = (known: string | null, revision: string | null | undefined): boolean =>
  Boolean(revision) && revision !== known && !covers(known, revision);

/** The revision of a plan after a patch. An older plan takes the elements of the patch, but stays as old as it was. */
export const patchedRevision = (
  revision: string | null | undefined,
  { from, to }: PatchReach,
): string | null => (covers(revision, from) && covers(to, revision) ? to : (revision ?? null));

/** Whether a plan at `revision` can take the elements of a patch: those of an earlier state would be older than its own. */
export function canTakePatch(revision: string | null | undefined, { to }: PatchReach): boolean {
  const plan = parseRevision(revision);
  const patch = parseRevision(to);
  return !plan || !patch || (plan.session === patch.session && plan.counter <= patch.counter);
}

/** The revision with which the session began. */
export function sessionStart(revision: string): string | null {
  const known = parseRevision(revision);
  return known && revisionText({ ...known, counter: 0 });
}
