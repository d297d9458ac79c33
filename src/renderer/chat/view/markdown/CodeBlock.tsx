import { Check, Copy } from 'lucide-react';
import type { ReactNode } from 'react';
import { useCopied } from '../useCopied';

const LINES_AT_ONCE = 100;

export interface CodeBlockProps {
  readonly language?: string;
  readonly text: string;
}

export function CodeBlock({ language, text }: CodeBlockProps) {
  const { copied, copy } = useCopied();
  return (
    <div dir="ltr" className="markdown-code">
      <div className="markdown-code-tools">
        {language && <span>{language}</span>}
        <button
          type="button"
          aria-label="Copy code"
          title="Copy code"
          onClick={() => void copy(text).catch(() => undefined)}
        >
          {copied ? <Check /> : <Copy />}
        </button>
      </div>
      <pre>
        <code className={language && `language-${language}`}>{piecesOf(text)}</code>
      </pre>
    </div>
  );
}

/**
 * Returns a long text in several elements. While code is streamed, the browser then only lays out the last
 * one again.
 */
function piecesOf(text: string): ReactNode {
  const lines = text.split('\n');
  if (lines.length <= LINES_AT_ONCE) return text;
  return Array.from({ length: Math.ceil(lines.length / LINES_AT_ONCE) }, (_, index) => (
    // The browser doesn't show the last line break of a block.
    // biome-ignore lint/suspicious/noArrayIndexKey: a text only grows at its end.
    <span key={index} className="block">
      {`${lines.slice(index * LINES_AT_ONCE, (index + 1) * LINES_AT_ONCE).join('\n')}\n`}
    </span>
  ));
}
