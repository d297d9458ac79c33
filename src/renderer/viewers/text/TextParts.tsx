import { Check, Copy } from 'lucide-react';
import type { ReactNode, RefObject } from 'react';
import type { DocumentTab } from '../../app/tabs/EditorTabsStore';
import { useCopied } from '../../chat/view/useCopied';
import { ToolbarTool } from '../../kit/controls/toolbar';
import { useSelectAll } from '../kit/selection/useSelectAll';
import { useScrollPlace } from '../kit/useScrollPlace';
import { useTabFocus } from '../kit/useTabFocus';
import { formatFileSize, TEXT_PREVIEW_LIMIT, type TextBeginning } from './readText';

export interface CopyTextButtonProps {
  readonly file: TextBeginning | null;
  readonly label: string;
}

export function CopyTextButton({ file, label }: CopyTextButtonProps) {
  const { copied, copy } = useCopied(1500);
  const isCut = file !== null && file.size > TEXT_PREVIEW_LIMIT;
  const part = isCut ? ` (first ${formatFileSize(TEXT_PREVIEW_LIMIT)})` : '';
  return (
    <ToolbarTool
      label={`${copied ? 'Copied' : label}${part}`}
      disabled={file === null}
      // If the clipboard refuses the text, the button simply doesn't say "Copied".
      onClick={() => void copy(file?.text ?? '').catch(() => undefined)}
    >
      {copied ? <Check aria-hidden="true" /> : <Copy aria-hidden="true" />}
    </ToolbarTool>
  );
}

/** Returns the size of a file and the count of its lines or words, which is only known if all of it is shown. */
export const sizeText = ({ size }: TextBeginning, count: string): string =>
  size > TEXT_PREVIEW_LIMIT ? formatFileSize(size) : `${formatFileSize(size)} · ${count}`;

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
