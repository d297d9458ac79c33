import { memo } from 'react';
import { AnswerText } from '../markdown/AnswerText';
import { stripCitations } from '../model/stripCitations';
import { CopyMessageButton } from './CopyMessageButton';
import { ResponseRating } from './ResponseRating';

export interface AssistantMessageProps {
  readonly chatId: string;
  readonly messageId: string;
  readonly content: string;
}

export const AssistantMessage = memo(function AssistantMessage({
  chatId,
  messageId,
  content,
}: AssistantMessageProps) {
  if (!content.trim()) return null;
  return (
    <article aria-label="Dolva" className="relative">
      <AnswerText content={content} />
      <AnswerActions chatId={chatId} messageId={messageId} content={content} />
    </article>
  );
});

/** Shows the buttons below an answer. */
export function AnswerActions({ chatId, messageId, content }: AssistantMessageProps) {
  return (
    <CopyMessageButton text={stripCitations(content)}>
      <ResponseRating chatId={chatId} response={{ message_id: messageId }} />
    </CopyMessageButton>
  );
}
