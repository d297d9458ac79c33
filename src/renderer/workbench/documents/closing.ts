import { createStore } from 'zustand/vanilla';
import { Owner, type Stop } from '../../../shared/lifecycle';
import { pathKey } from '../../app/folders/pathKey';
import { type DocumentTab, EditorTabsStore, localPathOf } from '../../app/tabs/EditorTabsStore';
import { type UnfinishedWork, UnfinishedWorkStore } from '../../app/tabs/unfinishedWork';

/** What somebody wants to close, while they are asked whether to. */
export interface ClosingQuestion {
  /** The name of a document's tab; null for the window. */
  readonly tab: string | null;
  readonly work: readonly UnfinishedWork[];
  readonly close: () => void;
}

interface Closing {
  readonly isAsking: boolean;
  /** The last one, which can still be read while its dialog fades. */
  readonly question: ClosingQuestion | null;
}

export const ClosingStore = createStore<Closing>(() => ({ isAsking: false, question: null }));

const ask = (question: ClosingQuestion) => ClosingStore.setState({ isAsking: true, question });

/** As its user does it: asks first where something goes on only in the tab. */
export function closeDocument(tab: DocumentTab): void {
  const path = localPathOf(tab);
  const all = [...UnfinishedWorkStore.getState().work.values()];
  const work = path === null ? [] : all.filter(({ src }) => pathKey(src) === pathKey(path));
  const close = () => EditorTabsStore.getState().closeTab(tab.id);
  if (work.length === 0) close();
  else ask({ tab: tab.title, work, close });
}

/** Has the core ask here before the window closes, for as long as there is something to ask about. */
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
  // The core asks only once; whoever stays is asked again the next time.
  else holdWindow();
}
