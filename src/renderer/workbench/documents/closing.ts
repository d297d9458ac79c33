import { createStore } from 'zustand/vanilla';
import { Owner, type Stop } from '../../../shared/lifecycle';
import type { WorkOfApp } from '../../../shared/records/app';
import { pathKey } from '../../app/folders/pathKey';
import { documentCloserOf } from '../../app/tabs/documentClosers';
import { type DocumentTab, EditorTabsStore, localPathOf, neighbourOf } from '../../app/tabs/EditorTabsStore';
import { focusDocument } from '../../app/tabs/focusDocument';
import { type UnfinishedWork, UnfinishedWorkStore } from '../../app/tabs/unfinishedWork';

/** What the user wants to close, while a dialog asks for confirmation. */
export interface ClosingQuestion extends WorkOfApp {
  readonly closes: { readonly tab: string } | 'window' | 'app';
  readonly work: readonly UnfinishedWork[];
  readonly answer: (closes: boolean) => void;
}

interface Closing {
  readonly isAsking: boolean;
  /** The latest question. It stays readable while its dialog fades out. */
  readonly question: ClosingQuestion | null;
}

export const ClosingStore = createStore<Closing>(() => ({ isAsking: false, question: null }));

function ask(question: ClosingQuestion): void {
  // The core would take a question without an answer for a page that has stopped responding.
  answerClosing(false);
  ClosingStore.setState({ isAsking: true, question });
}

/** Focuses the visible document if the focus was in one that was closed, because the user reads on there. */
const focusNextDocument = () =>
  requestAnimationFrame(() => document.activeElement === document.body && focusDocument());

/** Closes a document for the user. Asks first if its tab has unfinished work. */
export function closeDocument(tab: DocumentTab): void {
  const path = localPathOf(tab);
  const all = [...UnfinishedWorkStore.getState().work.values()];
  const isOfTab = ({ src, fate }: UnfinishedWork) =>
    // All other work continues without the tab.
    fate === 'kept' && src !== null && path !== null && pathKey(src) === pathKey(path);
  const work = all.filter(isOfTab);
  const close = () => {
    EditorTabsStore.getState().closeTab(tab.id);
    focusNextDocument();
  };
  const closer = documentCloserOf(tab.id);
  if (work.length > 0) {
    const answer = (closes: boolean) => closes && close();
    ask({ closes: { tab: tab.title }, work, backgroundJobs: [], downloads: [], answer });
  } else if (closer) {
    leaveTab(tab);
    closer(close);
  } else close();
}

/**
 * Shows the next document while this one is closing, so that pressing the shortcut again closes the next one.
 */
function leaveTab({ id }: DocumentTab): void {
  const { tabs, activeTabId, setActive } = EditorTabsStore.getState();
  const next = neighbourOf(id, tabs);
  if (!next || activeTabId !== id) return;
  setActive(next.id);
  focusNextDocument();
}

/** Makes the core ask this page before it closes the window or quits the app. */
export function followClosing(): Stop {
  const owner = new Owner('closing of the window');
  owner.own(UnfinishedWorkStore.subscribe(holdWindow));
  // The core forgets what it knew about the previous page when this one has loaded.
  window.addEventListener('load', holdWindow);
  owner.own(() => window.removeEventListener('load', holdWindow));
  holdWindow();
  owner.own(() => dolva.window.hold(null));
  owner.own(
    dolva.window.onCloseHeld(({ quits, ...workOfApp }) => {
      const work = [...UnfinishedWorkStore.getState().work.values()];
      ask({ closes: quits ? 'app' : 'window', work, ...workOfApp, answer: dolva.window.answerClosing });
    }),
  );
  return owner.end;
}

const holdWindow = () => dolva.window.hold(UnfinishedWorkStore.getState().work.size > 0);

export function answerClosing(closes: boolean): void {
  const { isAsking, question } = ClosingStore.getState();
  if (!isAsking) return;
  ClosingStore.setState({ isAsking: false });
  question?.answer(closes);
}
