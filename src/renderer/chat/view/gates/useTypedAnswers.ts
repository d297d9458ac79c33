import { useEffect, useEffectEvent, useState } from 'react';
import { flushSync } from 'react-dom';
import { fieldsOf, itemsOf } from '../../../../shared/read';
import { keepMessage, takeMessages } from '../../client/unsent/keptMessages';
import { type AnswerDraft, EMPTY_ANSWER } from './questions';

/** Key under which the core stores unfinished answers, together with the unsent messages. */
const PLACE = 'answers';

/**
 * Returns what the user has typed and selected in a card. It survives a reload, until the card no longer
 * waits for an answer.
 *
 * @param onEnd called with the unfinished answers when the card stops waiting, or later if the page was closed then
 */
export function useTypedAnswers(
  cardId: string,
  waiting: boolean,
  onEnd: (drafts: readonly AnswerDraft[]) => void,
) {
  /** Null until the user types or the stored answers have loaded. */
  const [drafts, setDrafts] = useState<readonly AnswerDraft[] | null>(null);
  const end = useEffectEvent(onEnd);

  useEffect(() => {
    let isWanted = true;
    void takeMessages(PLACE).then((kept) => {
      const stored = itemsOf(kept[cardId]).map(readDraft);
      if (!isWanted) return;
      // React must draw the stored text at once: a key pressed before that would replace it.
      flushSync(() => setDrafts((typed) => (typed ? withTyped(stored, typed) : stored)));
    });
    return () => {
      isWanted = false;
    };
  }, [cardId]);

  useEffect(() => {
    if (!drafts?.length) return;
    const isEmpty = drafts.every(({ text, chosen }) => text === '' && chosen.length === 0);
    keepMessage(PLACE, cardId, waiting && !isEmpty ? drafts : null);
    if (!waiting) end(drafts);
  }, [cardId, waiting, drafts]);

  return [drafts ?? [], setDrafts] as const;
}

/** Returns the stored answers, each followed by what the user has typed while they were loading. */
function withTyped(stored: readonly AnswerDraft[], typed: readonly AnswerDraft[]): readonly AnswerDraft[] {
  return typed.map(({ text, chosen }, index) => {
    const before = stored[index] ?? EMPTY_ANSWER;
    return { text: before.text + text, chosen: [...new Set([...before.chosen, ...chosen])] };
  });
}

function readDraft(stored: unknown): AnswerDraft {
  const { text, chosen } = fieldsOf(stored);
  return {
    text: typeof text === 'string' ? text : '',
    chosen: itemsOf(chosen).filter((option) => typeof option === 'string'),
  };
}
