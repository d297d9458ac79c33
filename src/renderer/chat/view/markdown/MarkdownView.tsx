import { memo, startTransition, useEffect, useMemo, useState } from 'react';
import Markdown, { type Components, type Options } from 'react-markdown';
import remarkGfm from 'remark-gfm';
import { cn } from '../../../kit/cn';
import { contentLanguage } from '../../../kit/text/contentLanguage';
import { textBlocks } from '../../../kit/text/textBlocks';
import { PieceBoundary } from '../PieceBoundary';
import { copyWithoutLook } from './copyMarkup';
import { markdownElements, safeAddress } from './elements';
import { escapeProse } from './escapeProse';
import { followLinkWithin } from './followLinkWithin';
import { keepLines } from './keepLines';
import { markDirection } from './markDirection';
import { readTags } from './readTags';
import { markSpacedPaths } from './relativeLinks';
import { splitBlocks } from './splitBlocks';
import './markdown.css';

type Plugins = NonNullable<Options['remarkPlugins']>;

/** A single tilde doesn't strike text out, because it is common in ranges such as "2~3 m". */
const PLUGINS: Plugins = [[remarkGfm, { singleTilde: false }], markDirection, readTags];
const LINE_PLUGINS: Plugins = [...PLUGINS, keepLines];
const PLAIN_ELEMENTS = markdownElements();
/** Number of characters that are added at a time. The page stays responsive between these steps. */
const CHARS_AT_ONCE = 10_000;
/** Lengths of blocks and lines above which their Markdown could block the page for seconds. */
const MAX_BLOCK_CHARS = 100_000;
const MAX_LINE_CHARS = 8000;

export interface MarkdownViewProps {
  readonly content: string;
  readonly className?: string;
  /** Folder to which links and images are relative. */
  readonly baseDir?: string;
  /** Whether line breaks within paragraphs are kept. */
  readonly keepsLines?: boolean;
  /** Whether to render a long text in several steps, so that the page stays responsive. */
  readonly gradual?: boolean;
}

/** Shows Markdown from the agent or from a file. HTML in it is shown as text. */
export const MarkdownView = memo(function MarkdownView({
  content,
  className,
  baseDir,
  keepsLines = false,
  gradual = false,
}: MarkdownViewProps) {
  const elements = useMemo(() => (baseDir ? markdownElements(baseDir) : PLAIN_ELEMENTS), [baseDir]);
  const blocks = useMemo(() => splitBlocks(escapeProse(markSpacedPaths(content))), [content]);
  const [end, setEnd] = useState(() => nextEnd(blocks, 0));
  useEffect(() => {
    if (gradual && end < blocks.length) startTransition(() => setEnd(nextEnd(blocks, end)));
  }, [end, blocks, gradual]);
  return (
    <div
      lang={contentLanguage.lang}
      className={cn('markdown selectable', className)}
      onClickCapture={followLinkWithin}
      onCopy={copyWithoutLook}
    >
      {blocks.slice(0, gradual ? end : undefined).map((block, index) => (
        <Block
          // biome-ignore lint/suspicious/noArrayIndexKey: a text only grows at its end.
          key={index}
          text={block}
          elements={elements}
          plugins={keepsLines ? LINE_PLUGINS : PLUGINS}
        />
      ))}
    </div>
  );
});

/** Returns the end of the blocks that are added at a time. */
function nextEnd(blocks: readonly string[], start: number): number {
  let length = 0;
  const last = blocks.findIndex((block, index) => {
    if (index >= start) length += block.length;
    return length > CHARS_AT_ONCE;
  });
  return last === -1 ? blocks.length : last + 1;
}

interface BlockProps {
  readonly text: string;
  readonly elements: Components;
  readonly plugins: Plugins;
}

const Block = memo(function Block({ text, elements, plugins }: BlockProps) {
  const isLong =
    text.length > MAX_BLOCK_CHARS || text.split('\n').some((line) => line.length > MAX_LINE_CHARS);
  if (isLong) return <SourceText text={text} />;
  return (
    <PieceBoundary of={text} fallback={<SourceText text={text} />}>
      <Markdown remarkPlugins={plugins} components={elements} urlTransform={safeAddress}>
        {text}
      </Markdown>
    </PieceBoundary>
  );
});

/** Shows a block as it was written. The browser lays out only the parts in view. */
function SourceText({ text }: { readonly text: string }) {
  return textBlocks(text).map((part, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a text never move.
    <div key={index} className="whitespace-pre-wrap [content-visibility:auto] [overflow-wrap:anywhere]">
      {part}
    </div>
  ));
}
