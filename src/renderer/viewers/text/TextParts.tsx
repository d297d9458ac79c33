import { Check, Copy } from 'lucide-react';
import type { ReactNode, RefObject } from 'react';
import type { DocumentTab } from '../../app/tabs/EditorTabsStore';
import { useCopied } from '../../chat/view/useCopied';
import { ToolbarTool } from '../../kit/toolbar';
import { useSelectAll } from '../kit/selection/useSelectAll';
import { useScrollPlace } from '../kit/useScrollPlace';
import { useTabFocus } from '../kit/useTabFocus';
import { formatFileSize, TEXT_PREVIEW_LIMIT, type TextBeginning } from './readText';

export interface CopyTextButtonProps {
  readonly text: string | undefined;
  readonly label: string;
}

export function CopyTextButton({ text, label }: CopyTextButtonProps) {
  const { copied, copy } = useCopied(1500);
  return (
    <ToolbarTool
      label={copied ? 'Copied' : label}
      disabled={text === undefined}
      // If the clipboard refuses the text, the button simply doesn't say "Copied".
      onClick={() => void copy(text ?? '').catch(() => undefined)}
    >
      {copied ? <Check aria-hidden="true" /> : <Copy aria-hidden="true" />}
    </ToolbarTool>
  );
}

export interface TextAreaProps {
  readonly tab: DocumentTab;
  /** Receives the scrolling element. */
  readonly ref: RefObject<HTMLDivElement | null>;
  /** Name of a view that has its own scroll position. */
  readonly part?: string;
  readonly text: string;
  readonly children: ReactNode;
}

export function TextArea({ tab, ref, part, text, children }: TextAreaProps) {
  useScrollPlace(ref, tab.id, part, text);
  useSelectAll(ref);
  useTabFocus(ref);
  return (
    <section ref={ref} aria-label={tab.title} className="focus-inset min-h-0 flex-1 overflow-auto">
      {children}
    </section>
  );
}

export function TruncationNote({ size }: Pick<TextBeginning, 'size'>) {
  if (size <= TEXT_PREVIEW_LIMIT) return null;
  return (
    <p className="shrink-0 border-t px-3 py-1 text-ink-3 text-sm">
      {`Showing the first ${formatFileSize(TEXT_PREVIEW_LIMIT)} of ${formatFileSize(size)}.`}
    </p>
  );
}
