import { memo, useMemo } from 'react';
import Markdown, { type Components } from 'react-markdown';
import remarkGfm from 'remark-gfm';
import { cn } from '../../../kit/cn';
import { stripCitations } from '../model/stripCitations';
import { keptAddress, markdownElements } from './elements';
import { splitBlocks } from './splitBlocks';
import './markdown.css';

const PLUGINS = [remarkGfm];
const PLAIN_ELEMENTS = markdownElements();

export interface MarkdownViewProps {
  readonly content: string;
  readonly className?: string;
  /** The folder that relative links and pictures start from. */
  readonly baseDir?: string;
}

/** The agent's text, and Markdown files. Raw HTML in it stays text. */
export const MarkdownView = memo(function MarkdownView({ content, className, baseDir }: MarkdownViewProps) {
  const elements = useMemo(() => (baseDir ? markdownElements(baseDir) : PLAIN_ELEMENTS), [baseDir]);
  return (
    <div className={cn('markdown selectable', className)}>
      {splitBlocks(stripCitations(content)).map((block, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a text only grows at its end.
        <Block key={index} text={block} elements={elements} />
      ))}
    </div>
  );
});

interface BlockProps {
  readonly text: string;
  readonly elements: Components;
}

const Block = memo(function Block({ text, elements }: BlockProps) {
  return (
    <Markdown remarkPlugins={PLUGINS} components={elements} urlTransform={keptAddress}>
      {text}
    </Markdown>
  );
});
