import { isRecord } from '../../../../shared/isRecord';
import type { AnswerDraft } from './questions';

/** What stands in cards that nobody has sent yet: it must not go with a page that is left or loaded anew. */
const KEY = 'dolva.typed-answers';
/** A card that another window has answered leaves its own behind. */
const MOST = 20;

export function typedAnswers(cardId: string): readonly AnswerDraft[] {
  const drafts = stored()[cardId];
  return Array.isArray(drafts) ? drafts.map(readDraft) : [];
}

export function keepTypedAnswers(cardId: string, drafts: readonly AnswerDraft[]): void {
  const { [cardId]: kept, ...others } = stored();
  const isEmpty = drafts.every(({ text, chosen }) => text === '' && chosen.length === 0);
  if (isEmpty && !kept) return;
  const entries = [...Object.entries(others), ...(isEmpty ? [] : [[cardId, drafts] as const])];
  try {
    localStorage.setItem(KEY, JSON.stringify(Object.fromEntries(entries.slice(-MOST))));
  } catch {
    // Full. The card itself still has it.
  }
}

function readDraft(stored: unknown): AnswerDraft {
  const { text, chosen } = isRecord(stored) ? stored : {};
  return {
    text: typeof text === 'string' ? text : '',
    chosen: Array.isArray(chosen) ? chosen.filter((option) => typeof option === 'string') : [],
  };
}

function stored(): Readonly<Record<string, unknown>> {
  try {
    const known: unknown = JSON.parse(localStorage.getItem(KEY) ?? '{}');
    return isRecord(known) ? known : {};
  } catch {
    return {};
  }
}
