import { memo } from 'react';
import { stripCitations } from '../model/stripCitations';
import { MarkdownView } from './MarkdownView';

/** Maximum number of characters that are drawn. The window freezes for seconds while it draws millions. */
export const DRAWN_LENGTH = 100_000;

export interface AnswerTextProps {
  readonly content: string;
  readonly className?: string;
}

/** Shows a text of the agent without its citation marks. */
export const AnswerText = memo(function AnswerText({ content, className }: AnswerTextProps) {
  const left = content.length - DRAWN_LENGTH;
  return (
    <>
      <MarkdownView
        content={stripCitations(content.slice(0, DRAWN_LENGTH))}
        className={className}
        keepsLines
      />
      {left > 0 && (
        <p className="mt-2 text-ink-3 text-sm">
          … {left.toLocaleString()} more characters aren’t shown here.
        </p>
      )}
    </>
  );
});
