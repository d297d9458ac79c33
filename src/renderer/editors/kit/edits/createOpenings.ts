import { Owner, type Stop } from '../../../../shared/lifecycle';

/**
 * Returns a function for the owner of everything that must end when the CAD program opens the document again,
 * such as offers to retry an edit of the previous session. What begins while the document is closed stays until
 * its tab is closed.
 */
export function createOpenings(
  document: Owner,
  subscribe: (listener: () => void) => Stop,
  /** Returns the session in which the document is open, or null while it is closed. */
  session: () => string | null,
): () => Owner {
  const owners = new Map<string, Owner>();
  document.own(() => {
    for (const owner of owners.values()) owner.end();
  });
  document.own(
    subscribe(() => {
      const now = session();
      if (now === null) return;
      for (const [opened, owner] of owners) {
        if (opened === now) continue;
        owners.delete(opened);
        owner.end();
      }
    }),
  );
  return () => {
    const now = session();
    if (now === null || document.ended) return document;
    const owner = owners.get(now) ?? new Owner(`${document.name} in session ${now}`);
    owners.set(now, owner);
    return owner;
  };
}
