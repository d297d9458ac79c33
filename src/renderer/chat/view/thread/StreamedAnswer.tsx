import { AnswerText } from '../markdown/AnswerText';
import './thread.css';

/** The answer while it comes in. */
export function StreamedAnswer({ text }: { readonly text: string }) {
  return <AnswerText content={text} className="streamed-answer" />;
}
