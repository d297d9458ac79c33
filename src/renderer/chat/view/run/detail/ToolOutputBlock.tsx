import { useState } from 'react';
import { cn } from '../../../../kit/cn';

const SHORT_LINES = 8;
const SHORT_CHARACTERS = 800;
/** Maximum number of characters in the short form. A single line can be as long as the whole output. */
const SHOWN_CHARACTERS = 4_000;
/** Number of lines laid out together: slightly more than the box shows at a time. */
const PIECE_LINES = 40;

export interface ToolOutputBlockProps {
  readonly text: string;
}

/** Shows the output of a command. Only the beginning of a long text is visible until the user expands it. */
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
          'selectable whitespace-pre-wrap rounded-md border border-line px-2.5 py-2 font-mono text-sm leading-[18px] [overflow-wrap:anywhere]',
          whole && 'max-h-90 overflow-y-auto',
        )}
      >
        {whole ? <Pieces lines={lines} /> : long ? `${beginningOf(lines)}\n…` : output}
      </pre>
    </div>
  );
}

function beginningOf(lines: readonly string[]): string {
  return lines.slice(0, SHORT_LINES).join('\n').slice(0, SHOWN_CHARACTERS);
}

/**
 * Shows text without laying out the parts that are out of view, since a command can print much faster than
 * the browser lays out lines.
 */
function Pieces({ lines }: { readonly lines: readonly string[] }) {
  const count = Math.ceil(lines.length / PIECE_LINES);
  return Array.from({ length: count }, (_, at) => (
    <span
      // biome-ignore lint/suspicious/noArrayIndexKey: a piece is identified only by its position.
      key={at}
      className="block [contain-intrinsic-height:auto_720px] [content-visibility:auto]"
    >
      {/* Each line ends with a line break, or an empty last line would have no height. */}
      {lines
        .slice(at * PIECE_LINES, (at + 1) * PIECE_LINES)
        .map((line) => `${line}\n`)
        .join('')}
    </span>
  ));
}
