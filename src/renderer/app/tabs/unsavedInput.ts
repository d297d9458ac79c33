import { createStore } from 'zustand/vanilla';
import type { Stop } from '../../../shared/lifecycle';

/**
 * Resolves to whether a document contains input that would be lost if it were closed, or to null if the document
 * doesn't respond.
 */
export type UnsavedInputCheck = () => Promise<boolean | null>;

/** Checks of the documents that may have unsaved input, such as web pages. Keyed by tab id. */
export const UnsavedInputStore = createStore<ReadonlyMap<string, UnsavedInputCheck>>(() => new Map());

/** Makes the app check a document for unsaved input before it is closed. */
export function checkBeforeClosing(tabId: string, check: UnsavedInputCheck): Stop {
  const { getState, setState } = UnsavedInputStore;
  setState(new Map([...getState(), [tabId, check]]), true);
  return () => setState(new Map([...getState()].filter(([, other]) => other !== check)), true);
}
