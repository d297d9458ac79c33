import { memo, startTransition, useEffect, useMemo, useState } from 'react';
import Markdown, { type Components, type Options } from 'react-markdown';
import remarkGfm from 'remark-gfm';
import { cn } from '../../../kit/cn';
import { contentLanguage } from '../../../kit/text/contentLanguage';
import { textBlocks } from '../../../kit/text/textBlocks';
import { PieceBoundary } from '../PieceBoundary';
import { boundMarkers, boundNesting } from './boundNesting';
import { copyWithoutLook } from './copyMarkup';
import { markdownElements, safeAddress } from './elements';
import { escapeProse } from './escapeProse';
import { followLinkWithin } from './followLinkWithin';
import { keepLines } from './keepLines';
import { markDirection } from './markDirection';
import { readTags } from './readTags';
import { markSpacedPaths } from './relativeLinks';
import { splitBlocks } from './splitBlocks';
import { weighBlock } from './weighBlock';
import './markdown.css';

type Plugins = NonNullable<Options['remarkPlugins']>;

/** A single tilde doesn't strike text out, because it is common in ranges such as "2~3 m". */
const PLUGINS: Plugins = [[remarkGfm, { singleTilde: false }], boundNesting, markDirection, readTags];
const LINE_PLUGINS: Plugins = [...PLUGINS, keepLines];
const PLAIN_ELEMENTS = markdownElements();
/**
 * Number of blocks that fill a window, and maximum number of blocks that are added at a time. The page stays
 * responsive between these steps.
 */
const FIRST_BLOCKS = 20;
const BLOCKS_AT_ONCE = 200;
/** Maximum weight of the blocks that are added at a time. */
const WEIGHT_AT_ONCE = 1;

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
  const blocks = useMemo(() => splitBlocks(escapeProse(markSpacedPaths(boundMarkers(content)))), [content]);
  const [end, setEnd] = useState(() => nextEnd(blocks, 0, gradual ? FIRST_BLOCKS : Number.POSITIVE_INFINITY));
  useEffect(() => {
    const count = gradual ? Math.min(end, BLOCKS_AT_ONCE) : Number.POSITIVE_INFINITY;
    if (end < blocks.length) startTransition(() => setEnd(nextEnd(blocks, end, count)));
  }, [end, blocks, gradual]);
  return (
    <div
      lang={contentLanguage.lang}
      className={cn('markdown selectable', className)}
      onClickCapture={followLinkWithin}
      onCopy={copyWithoutLook}
    >
      {blocks.slice(0, end).map((block, index) => (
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

/** Returns the end of the blocks that can be added at a time, or infinity if these are all. */
function nextEnd(blocks: readonly string[], start: number, count: number): number {
  let weight = 0;
  for (let end = start; end < Math.min(blocks.length, start + count); end += 1) {
    weight += Math.min(1, weighBlock(blocks[end] ?? ''));
    if (weight > WEIGHT_AT_ONCE && end > start) return end;
  }
  return start + count;
}

interface BlockProps {
  readonly text: string;
  readonly elements: Components;
  readonly plugins: Plugins;
}

const Block = memo(function Block({ text, elements, plugins }: BlockProps) {
  if (weighBlock(text) > 1) return <SourceText text={text} />;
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
