/** "session.counter.digest": where a document stood. Each opening is a session, in which every change counts. */
export interface Standing {
  readonly session: string;
  readonly counter: number;
}

/** Null for a revision that tells no place. */
export function standingOf(revision: string | null | undefined): Standing | null {
  const [session, counter] = (revision ?? '').split('.');
  return session && counter && Number.isFinite(Number(counter))
    ? { session, counter: Number(counter) }
    : null;
}

/** Whether everything that had happened by the second one had happened by the first. */
export function covers(revision: string | null | undefined, other: string | null | undefined): boolean {
  const [at, then] = [standingOf(revision), standingOf(other)];
  return at !== null && then !== null && at.session === then.session && at.counter >= then.counter;
}
