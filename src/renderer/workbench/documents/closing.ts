import { toast } from 'sonner';
import { createStore } from 'zustand/vanilla';
import { Owner, type Stop } from '../../../shared/lifecycle';
import type { WorkOfApp } from '../../../shared/records/app';
import { Turns } from '../../app/backend/turns';
import { FolderStore } from '../../app/folders/FolderStore';
import { pathKey } from '../../app/folders/pathKey';
import { type DocumentTab, EditorTabsStore, localPathOf, neighbourOf } from '../../app/tabs/EditorTabsStore';
import { focusDocument } from '../../app/tabs/focusDocument';
import { type UnfinishedWork, UnfinishedWorkStore } from '../../app/tabs/unfinishedWork';
import { UnsavedInputStore } from '../../app/tabs/unsavedInput';

/** What the user wants to close, while a dialog asks for confirmation. */
export interface ClosingQuestion extends WorkOfApp {
  readonly closes: { readonly tab: string } | 'project' | 'window' | 'app';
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
  // The new question replaces one that is still open.
  answerClosing(false);
  ClosingStore.setState({ isAsking: true, question });
}

/** Asks about documents alone. The work of the app continues without them. */
function askAboutDocuments(
  closes: ClosingQuestion['closes'],
  work: readonly UnfinishedWork[],
  close: () => void,
): void {
  ask({ closes, work, backgroundJobs: [], downloads: [], answer: (agrees) => agrees && close() });
}

/** Focuses the visible document if the focus was in one that was closed, because the user reads on there. */
const focusNextDocument = () =>
  requestAnimationFrame(() => document.activeElement === document.body && focusDocument());

/** Closes a document for the user. Asks first if it has unsaved input, and reports edits that are kept. */
export async function closeDocument(tab: DocumentTab): Promise<void> {
  const { closeTab, setActive } = EditorTabsStore.getState();
  const close = () => {
    const path = localPathOf(tab);
    const kept = [...UnfinishedWorkStore.getState().work.values()].find(
      ({ src, fate }) => fate === 'kept' && src !== null && path !== null && pathKey(src) === pathKey(path),
    );
    closeTab(tab.id);
    focusNextDocument();
    if (kept) toast.message(`${tab.title}: ${kept.label}. Open it again to apply.`);
  };
  let work: readonly UnfinishedWork[] = [];
  if (UnsavedInputStore.getState().has(tab.id)) {
    leaveTab(tab);
    work = await unsavedInput([tab.id]);
  }
  if (work.length === 0) {
    close();
    return;
  }
  setActive(tab.id);
  requestAnimationFrame(() => {
    // The dialog returns the focus to the element that had it before.
    if (!document.activeElement?.closest('[role=tabpanel]:not([inert])')) focusDocument();
    askAboutDocuments({ tab: tab.title }, work, close);
  });
}

/** Returns the documents whose input would or might be lost if they were closed. */
async function unsavedInput(
  tabIds: Iterable<string> = UnsavedInputStore.getState().keys(),
): Promise<readonly UnfinishedWork[]> {
  const checked = [...tabIds].map(async (id) => {
    const isUnsaved = await UnsavedInputStore.getState().get(id)?.();
    const tab = EditorTabsStore.getState().tabs.find((open) => open.id === id);
    const problem = isUnsaved
      ? ': what you filled in isn’t saved'
      : ' doesn’t respond, and may have unsaved input';
    const label = `${tab?.title}${problem}`;
    return tab && (isUnsaved || isUnsaved === null) ? [{ src: null, label, fate: 'unsent' } as const] : [];
  });
  return (await Promise.all(checked)).flat();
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

/** Closes the project for the user. Asks first if a document has unsaved input. */
export async function closeProject(): Promise<void> {
  const work = await unsavedInput();
  const close = () => void FolderStore.getState().closeFolder();
  if (work.length > 0) askAboutDocuments('project', work, close);
  else close();
}

/** Makes the core ask this page before it closes the window or quits the app. */
export function followClosing(): Stop {
  const owner = new Owner('closing of the window');
  owner.own(UnfinishedWorkStore.subscribe(holdWindow));
  owner.own(UnsavedInputStore.subscribe(holdWindow));
  // The core forgets what it knew about the previous page when this one has loaded.
  window.addEventListener('load', holdWindow);
  owner.own(() => window.removeEventListener('load', holdWindow));
  holdWindow();
  owner.own(() => dolva.window.hold(null));
  owner.own(
    dolva.window.onCloseHeld(async ({ quits, ...workOfApp }) => {
      // Shows the core that this page responds, so that it asks again at the next attempt.
      holdWindow();
      attempts.next();
      const isLatest = attempts.current();
      const work = [...UnfinishedWorkStore.getState().work.values(), ...(await unsavedInput())];
      const answer = (closes: boolean) => isLatest() && dolva.window.answerClosing(closes);
      const { backgroundJobs, downloads } = workOfApp;
      if (work.length + backgroundJobs.length + downloads.length === 0) answer(true);
      else if (isLatest()) ask({ closes: quits ? 'app' : 'window', work, ...workOfApp, answer });
    }),
  );
  return owner.end;
}

/** Attempts to close the window. Only the answer to the latest one counts. */
const attempts = new Turns();

function holdWindow(): void {
  const { work } = UnfinishedWorkStore.getState();
  dolva.window.hold(work.size + UnsavedInputStore.getState().size > 0);
}

export function answerClosing(closes: boolean): void {
  const { isAsking, question } = ClosingStore.getState();
  if (!isAsking) return;
  ClosingStore.setState({ isAsking: false });
  question?.answer(closes);
}
