import { memo } from 'react';
import { MarkdownView } from '../markdown/MarkdownView';
import { CopyMessageButton } from './CopyMessageButton';

export interface AssistantMessageProps {
  readonly content: string;
}

export const AssistantMessage = memo(function AssistantMessage({ content }: AssistantMessageProps) {
  if (!content.trim()) return null;
  return (
    <article aria-label="Dolva" className="relative">
      <MarkdownView content={content} />
      <CopyMessageButton text={content} />
    </article>
  );
});
