import { memo } from 'react';
import { stripCitations } from '../model/stripCitations';
import { MarkdownView } from './MarkdownView';

export interface AnswerTextProps {
  readonly content: string;
  readonly className?: string;
}

/** Shows a text of the agent without its citation marks. */
export const AnswerText = memo(function AnswerText({ content, className }: AnswerTextProps) {
  return <MarkdownView content={stripCitations(content)} className={className} keepsLines />;
});
