import { memo } from 'react';
import { stripCitations } from '../model/stripCitations';
import { MarkdownView } from './MarkdownView';

export interface AnswerTextProps {
  readonly content: string;
  readonly className?: string;
}

/** What the agent says, without the marks of its sources. */
export const AnswerText = memo(function AnswerText({ content, className }: AnswerTextProps) {
  return <MarkdownView content={stripCitations(content)} className={className} />;
});
