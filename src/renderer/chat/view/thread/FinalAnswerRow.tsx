import { MarkdownView } from '../markdown/MarkdownView';
import { CopyMessageButton } from './CopyMessageButton';

export interface FinalAnswerRowProps {
  readonly text: string;
  /** The run's own rows are folded away, so the text must stand here. */
  readonly showText: boolean;
}

/** What a run that broke off had said by then. */
export function FinalAnswerRow({ text, showText }: FinalAnswerRowProps) {
  if (!text) return null;
  return (
    <div className="relative">
      {showText && <MarkdownView content={text} />}
      <CopyMessageButton text={text} />
    </div>
  );
}
