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

export const documentCloserOf = (tabId: string): DocumentCloser | undefined => closers.get(tabId);
