import { useState } from 'react';
import { cn } from '../../../../kit/cn';

const SHORT_LINES = 8;
const SHORT_CHARACTERS = 800;

export interface ToolOutputBlockProps {
  readonly text: string;
}

/** What a command printed; a long text shows its beginning until it is asked for. */
export function ToolOutputBlock({ text }: ToolOutputBlockProps) {
  const [whole, setWhole] = useState(false);
  const output = text.replace(/\n+$/, '');
  const lines = output.split('\n');
  const long = lines.length > SHORT_LINES || output.length > SHORT_CHARACTERS;
  return (
    <div>
      <div className="mb-1 flex items-baseline justify-between gap-2 text-2xs text-ink-3">
        <span className="uppercase tracking-wider">Output</span>
        {long && (
          <button
            type="button"
            className="rounded-xs text-xs hover:text-ink hover:underline"
            onClick={() => setWhole(!whole)}
          >
            {whole ? 'Show less' : `Show all (${lines.length} lines)`}
          </button>
        )}
      </div>
      <pre
        className={cn(
          'selectable whitespace-pre-wrap break-all rounded-md border border-line px-2.5 py-2 font-mono text-sm leading-[18px]',
          whole && 'max-h-90 overflow-y-auto',
        )}
      >
        {long && !whole ? `${lines.slice(0, SHORT_LINES).join('\n')}\n…` : output}
      </pre>
    </div>
  );
}
