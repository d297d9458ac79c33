import { contentLanguage } from '../../../kit/text/contentLanguage';

export interface GivenAnswerProps {
  readonly answer: string | undefined;
  readonly selections: readonly string[] | null | undefined;
}

export function GivenAnswer({ answer, selections }: GivenAnswerProps) {
  const look = 'selectable mt-1.5 border-line-strong border-s-2 ps-3 text-ink-2 [overflow-wrap:anywhere]';
  if (!selections || selections.length === 0) {
    return (
      <blockquote {...contentLanguage} className={`${look} whitespace-pre-wrap`}>
        {answer || '—'}
      </blockquote>
    );
  }
  return (
    <ul {...contentLanguage} className={look}>
      {selections.map((selection) => (
        <li key={selection}>{selection}</li>
      ))}
    </ul>
  );
}
