import { type ClipboardEvent, memo, useLayoutEffect, useMemo, useRef } from 'react';
import { contentLanguage } from '../../kit/text/contentLanguage';
import { textBlocks } from '../../kit/text/textBlocks';

const LINE_HEIGHT = 18;
/** Approximate number of characters that fit on a line. */
const LINE_CHARS = 100;

/**
 * Estimates the height of a block in pixels until the browser has laid it out. If it is too small, too many
 * blocks seem to be in view.
 */
const guessedHeight = (block: string) =>
  LINE_HEIGHT * Math.max(block.split('\n').length, Math.ceil(block.length / LINE_CHARS));

export interface PlainTextProps {
  readonly text: string;
  /** Whether the text is written for people. Code always runs from left to right. */
  readonly isProse?: boolean;
}

/** Shows a text as it is in its file. Only the blocks in view are laid out. */
export const PlainText = memo(function PlainText({ text, isProse = false }: PlainTextProps) {
  const blocks = useMemo(() => textBlocks(text), [text]);
  return (
    <div
      className="selectable whitespace-pre-wrap p-3 font-mono text-sm [font-variant-ligatures:none] [overflow-wrap:anywhere]"
      style={{ lineHeight: `${LINE_HEIGHT}px` }}
      onCopy={copyExactly}
    >
      {blocks.map((block, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the blocks of a text never move.
        <TextBlock key={index} text={block} isProse={isProse} />
      ))}
    </div>
  );
});

/**
 * Shows a block of the text. Lines added at its end, as in a log, are appended: React would replace the whole
 * text, which would remove the user's selection.
 */
function TextBlock({ text, isProse }: PlainTextProps) {
  const ref = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const block = ref.current;
    const before = block?.textContent ?? '';
    if (text.startsWith(before)) block?.append(text.slice(before.length));
    else block?.replaceChildren(text);
  }, [text]);
  return (
    <div
      ref={ref}
      {...(isProse && contentLanguage)}
      className="[content-visibility:auto]"
      style={{ containIntrinsicHeight: `auto ${guessedHeight(text)}px` }}
    />
  );
}

/**
 * Copies the selection without the line breaks that the browser would add where a long line continues in the
 * next block.
 */
function copyExactly(event: ClipboardEvent): void {
  const selection = document.getSelection();
  if (!selection?.rangeCount) return;
  event.preventDefault();
  event.clipboardData.setData('text/plain', String(selection.getRangeAt(0)));
}
