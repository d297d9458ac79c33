import { useEffect, useEffectEvent, useState } from 'react';
import { fieldsOf, itemsOf } from '../../../../shared/read';
import { keepMessage, takeMessages } from '../../client/unsent/keptMessages';
import type { AnswerDraft } from './questions';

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
      if (isWanted) setDrafts((typed) => typed ?? itemsOf(kept[cardId]).map(readDraft));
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

function readDraft(stored: unknown): AnswerDraft {
  const { text, chosen } = fieldsOf(stored);
  return {
    text: typeof text === 'string' ? text : '',
    chosen: itemsOf(chosen).filter((option) => typeof option === 'string'),
  };
}
