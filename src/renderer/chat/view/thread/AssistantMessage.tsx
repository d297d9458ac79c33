import { memo } from 'react';
import { MarkdownView } from '../markdown/MarkdownView';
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
      <MarkdownView content={content} />
      <CopyMessageButton text={content}>
        <ResponseRating chatId={chatId} response={{ message_id: messageId }} />
      </CopyMessageButton>
    </article>
  );
});
