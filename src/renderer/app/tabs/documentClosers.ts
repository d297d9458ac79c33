import type { Stop } from '../../../shared/lifecycle';

/**
 * Closes the document of a tab, and then calls `done`. Never calls it if the user decides to keep the
 * document open.
 */
export type DocumentCloser = (done: () => void) => void;

const closers = new Map<string, DocumentCloser>();

/** Lets a viewer close its document before the tab is removed, such as a web page with unsaved input. */
export function closeDocumentWith(tabId: string, closer: DocumentCloser): Stop {
  closers.set(tabId, closer);
  return () => {
    if (closers.get(tabId) === closer) closers.delete(tabId);
  };
}

/**
 * Closes the documents that may have unsaved input, one after the other, and then calls `done`. Stops at the
 * first one that the user decides to keep open.
 */
export function closeDocuments(done: () => void, [next, ...others] = [...closers.values()]): void {
  if (next) next(() => closeDocuments(done, others));
  else done();
}

export const documentCloserOf = (tabId: string): DocumentCloser | undefined => closers.get(tabId);
