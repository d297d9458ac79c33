import { Check, Copy } from 'lucide-react';
import { useCopied } from '../useCopied';

export interface CodeBlockProps {
  readonly language?: string;
  readonly text: string;
}

export function CodeBlock({ language, text }: CodeBlockProps) {
  const { copied, copy } = useCopied();
  return (
    <div className="markdown-code">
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
        <code className={language && `language-${language}`}>{text}</code>
      </pre>
    </div>
  );
}
