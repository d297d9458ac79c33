import { createStore } from 'zustand/vanilla';
import { Owner, type Stop } from '../../../shared/lifecycle';
import { pathKey } from '../../app/folders/pathKey';
import { documentCloserOf } from '../../app/tabs/documentClosers';
import { type DocumentTab, EditorTabsStore, localPathOf } from '../../app/tabs/EditorTabsStore';
import { focusDocument } from '../../app/tabs/focusDocument';
import { type UnfinishedWork, UnfinishedWorkStore } from '../../app/tabs/unfinishedWork';

/** What the user wants to close, while a dialog asks for confirmation. */
export interface ClosingQuestion {
  /** Title of the document's tab, or null for the window. */
  readonly tab: string | null;
  readonly work: readonly UnfinishedWork[];
  readonly close: () => void;
}

interface Closing {
  readonly isAsking: boolean;
  /** The latest question. It stays readable while its dialog fades out. */
  readonly question: ClosingQuestion | null;
}

export const ClosingStore = createStore<Closing>(() => ({ isAsking: false, question: null }));

const ask = (question: ClosingQuestion) => ClosingStore.setState({ isAsking: true, question });

/** Closes a document for the user. Asks first if its tab has unfinished work. */
export function closeDocument(tab: DocumentTab): void {
  const path = localPathOf(tab);
  const all = [...UnfinishedWorkStore.getState().work.values()];
  const work = path === null ? [] : all.filter(({ src }) => pathKey(src) === pathKey(path));
  const close = () => {
    EditorTabsStore.getState().closeTab(tab.id);
    // The focus was in the closed tab, and the user reads on in the next one.
    requestAnimationFrame(() => document.activeElement === document.body && focusDocument());
  };
  const closer = documentCloserOf(tab.id);
  if (work.length > 0) ask({ tab: tab.title, work, close });
  else if (closer) closer(close);
  else close();
}

/** Makes the core ask this page before it closes the window, as long as there is unfinished work. */
export function followClosing(): Stop {
  const owner = new Owner('closing of the window');
  owner.own(UnfinishedWorkStore.subscribe(holdWindow));
  owner.own(
    dolva.window.onCloseHeld(() => {
      const work = [...UnfinishedWorkStore.getState().work.values()];
      ask({ tab: null, work, close: dolva.window.close });
    }),
  );
  return owner.end;
}

const holdWindow = () => dolva.window.hold(UnfinishedWorkStore.getState().work.size > 0);

export function answerClosing(closes: boolean): void {
  const { isAsking, question } = ClosingStore.getState();
  if (!isAsking) return;
  ClosingStore.setState({ isAsking: false });
  if (closes) question?.close();
  // The core asks only once, so the window is held again for the next time.
  else holdWindow();
}
