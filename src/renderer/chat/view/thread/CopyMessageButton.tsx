import { Check, Copy } from 'lucide-react';
import type { MouseEvent, ReactNode } from 'react';
import { toast } from 'sonner';
import { cn } from '../../../kit/cn';
import { DRAWN_LENGTH } from '../markdown/AnswerText';
import { portableMarkup } from '../markdown/copyMarkup';
import { useCopied } from '../useCopied';

export interface CopyMessageButtonProps {
  readonly text: string;
  /** Further buttons for the message, on the same line. */
  readonly children?: ReactNode;
  /** Whether the button is below the right end of the message. */
  readonly end?: boolean;
}

export function CopyMessageButton({ text, children, end = false }: CopyMessageButtonProps) {
  const { copied, copy } = useCopied();
  const copyMessage = async ({ currentTarget }: MouseEvent) => {
    // A very long text is drawn only in part, but copied as a whole.
    const isWhole = text.length <= DRAWN_LENGTH;
    const drawn = isWhole ? currentTarget.closest('article')?.querySelector('.markdown') : null;
    await copy(text, drawn ? portableMarkup(drawn) : undefined).catch(() =>
      toast.error('Could not copy that message'),
    );
  };
  const label = copied ? 'Copied' : 'Copy';
  return (
    // Placed in the gap between two messages, so that it needs no space of its own.
    <div
      className={cn(
        'absolute top-full flex h-5 items-center text-ink-3 opacity-0 transition-opacity',
        'group-focus-within/entry:opacity-100 group-hover/entry:opacity-100 group-last/entry:opacity-100',
        end ? 'right-0' : '-left-1.5',
      )}
    >
      {text && (
        <button
          type="button"
          aria-label={label}
          title={label}
          className="grid h-5 w-6 place-items-center rounded-sm hover:bg-hover hover:text-ink"
          onClick={copyMessage}
        >
          {copied ? <Check className="size-3" /> : <Copy className="size-3" />}
        </button>
      )}
      {children}
    </div>
  );
}
