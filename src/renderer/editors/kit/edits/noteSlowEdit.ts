import { UnfinishedWorkStore } from '../../../app/tabs/unfinishedWork';

/** Time in ms after which an edit without a response counts as unfinished work. */
const SLOW_MS = 1000;

interface SentEdit {
  readonly src: string;
  readonly id: string;
  readonly label: string;
  readonly program: string;
}

/** Ids of edits that a queue is sending. They are stored on disk, so they survive closing the window. */
export const sentFromQueue = new Set<string>();

/**
 * Returns the program's response. If it takes long, as while the program exports a model, the window asks
 * before it closes: the edit is already shown as done, but may never arrive.
 */
export async function noteSlowEdit<Result>(
  { src, id, label, program }: SentEdit,
  response: Promise<Result>,
): Promise<Result> {
  const key = `unsent edit ${id}`;
  const { note } = UnfinishedWorkStore.getState();
  const timer = setTimeout(() => {
    const isKept = sentFromQueue.has(id);
    if (!isKept) note(key, { src, label: `“${label}” isn’t in ${program} yet`, fate: 'unsent' });
  }, SLOW_MS);
  try {
    return await response;
  } finally {
    clearTimeout(timer);
    note(key, null);
  }
}
