import { MarkdownView } from '../markdown/MarkdownView';
import './thread.css';

/** The answer while it comes in. */
export function StreamedAnswer({ text }: { readonly text: string }) {
  return <MarkdownView content={text} className="streamed-answer" />;
}
