/** "session.counter.digest": only the first two tell where a document stands. */
function partsOf(revision: string): readonly [session: string, counter: number] {
  const [session = '', counter] = revision.split('.');
  return [session, Number(counter)];
}

/** Null while nobody follows the project. */
export function sessionOf(revision: string | null | undefined): string | null {
  return revision && !revision.startsWith('offline') ? partsOf(revision)[0] : null;
}

/** Whether a revision is later than the one that is known; one that tells no place counts as later. */
export function revisionIsNewer(known: string | null, revision: string | null | undefined): boolean {
  if (!revision || revision === known) return false;
  if (!known) return true;
  const [[session, counter], [newSession, newCounter]] = [partsOf(known), partsOf(revision)];
  return session !== newSession || !(newCounter <= counter);
}

/** Takes a record on to a revision; within a session that only goes forward. */
export function advanceRevision<Record extends { readonly revision: string | null }>(
  record: Record | null,
  revision: string | null | undefined,
): Record | null {
  if (!record || !revision || revision === record.revision) return record;
  if (record.revision) {
    const [[session, counter], [newSession, newCounter]] = [partsOf(record.revision), partsOf(revision)];
    if (session === newSession && newCounter < counter) return record;
  }
  return { ...record, revision };
}
