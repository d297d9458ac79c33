import { memo } from 'react';
import { cn } from '../../../kit/cn';
import { AnswerText } from '../markdown/AnswerText';
import { closeOpenMarks } from '../markdown/closeOpenMarks';
import { stripCitations } from '../model/stripCitations';
import { CopyMessageButton } from './CopyMessageButton';
import { ResponseRating } from './ResponseRating';
import { useThrottledText } from './useThrottledText';

export interface AssistantMessageProps {
  readonly chatId: string;
  /** Null while the answer is streamed. */
  readonly messageId: string | null;
  readonly content: string;
}

export const AssistantMessage = memo(function AssistantMessage({
  chatId,
  messageId,
  content,
}: AssistantMessageProps) {
  const isStreamed = messageId === null;
  const drawn = useThrottledText(content, isStreamed);
  if (!content.trim()) return null;
  return (
    <article aria-label="Dolva" className="relative">
      <AnswerText
        content={isStreamed ? closeOpenMarks(drawn) : drawn}
        className={cn(isStreamed && 'streamed-answer')}
      />
      {messageId !== null && <AnswerActions chatId={chatId} messageId={messageId} content={content} />}
    </article>
  );
});

interface AnswerActionsProps {
  readonly chatId: string;
  readonly messageId: string;
  readonly content: string;
}

/** Shows the buttons below an answer. */
export function AnswerActions({ chatId, messageId, content }: AnswerActionsProps) {
  return (
    <CopyMessageButton text={stripCitations(content)}>
      <ResponseRating chatId={chatId} response={{ message_id: messageId }} />
    </CopyMessageButton>
  );
}
