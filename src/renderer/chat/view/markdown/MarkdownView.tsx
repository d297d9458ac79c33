import { memo, startTransition, useEffect, useMemo, useState } from 'react';
import Markdown, { type Components, type Options } from 'react-markdown';
import remarkGfm from 'remark-gfm';
import { cn } from '../../../kit/cn';
import { PieceBoundary } from '../PieceBoundary';
import { boundMarkers, boundNesting } from './boundNesting';
import { copyWithoutLook } from './copyMarkup';
import { markdownElements, safeAddress } from './elements';
import { escapeProse } from './escapeProse';
import { followLinkWithin } from './followLinkWithin';
import { keepLines } from './keepLines';
import { readTags } from './readTags';
import { markSpacedPaths } from './relativeLinks';
import { splitBlocks } from './splitBlocks';
import './markdown.css';

type Plugins = NonNullable<Options['remarkPlugins']>;

/** A single tilde doesn't strike text out, because it is common in ranges such as "2~3 m". */
const PLUGINS: Plugins = [[remarkGfm, { singleTilde: false }], boundNesting, readTags];
const LINE_PLUGINS: Plugins = [...PLUGINS, keepLines];
const PLAIN_ELEMENTS = markdownElements();
/**
 * Number of blocks that fill a window, and maximum number of blocks that are added at a time. The page stays
 * responsive between these steps.
 */
const FIRST_BLOCKS = 20;
const BLOCKS_AT_ONCE = 200;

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
  const [end, setEnd] = useState(gradual ? FIRST_BLOCKS : Number.POSITIVE_INFINITY);
  useEffect(() => {
    if (end < blocks.length) startTransition(() => setEnd(Math.min(end * 2, end + BLOCKS_AT_ONCE)));
  }, [end, blocks]);
  return (
    <div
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

interface BlockProps {
  readonly text: string;
  readonly elements: Components;
  readonly plugins: Plugins;
}

const Block = memo(function Block({ text, elements, plugins }: BlockProps) {
  return (
    <PieceBoundary of={text} fallback={<p className="whitespace-pre-wrap">{text}</p>}>
      <Markdown remarkPlugins={plugins} components={elements} urlTransform={safeAddress}>
        {text}
      </Markdown>
    </PieceBoundary>
  );
});
