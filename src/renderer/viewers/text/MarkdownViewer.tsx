import { Code } from 'lucide-react';
import { useRef, useState } from 'react';
import { useSource } from '../../app/files/fileBytes';
import { parentPath } from '../../app/files/paths';
import { localPathOf, useFileVersion } from '../../app/tabs/EditorTabsStore';
import { ViewerStatePanel } from '../../app/tabs/ViewerStatePanel';
import type { ViewerProps } from '../../app/tabs/viewer';
import { MarkdownView } from '../../chat/view/markdown/MarkdownView';
import { ToolbarSpacer, ToolbarTool, ViewerFrame, ViewerToolbar } from '../../kit/controls/toolbar';
import { countLabel } from '../../kit/text/text';
import { sectionLocator } from '../kit/selection/locators';
import { SelectionToChat } from '../kit/selection/SelectionToChat';
import { PlainText } from './PlainText';
import { readText } from './readText';
import { CopyTextButton, sizeText, TextArea, TruncationNote } from './TextParts';

async function readMarkdown(source: string, signal: AbortSignal) {
  const file = await readText(source, signal);
  return { ...file, words: file.text.match(/\S+/g)?.length ?? 0 };
}

export function MarkdownViewer({ tab }: ViewerProps) {
  const area = useRef<HTMLDivElement>(null);
  const [isRaw, setRaw] = useState(false);
  const version = useFileVersion(tab);
  const { value: file, error } = useSource(tab.src, readMarkdown, 'Failed to read file', version);
  const path = localPathOf(tab);
  return (
    <ViewerFrame>
      <ViewerToolbar>
        <span className="truncate px-1.5 tabular-nums">
          {file ? sizeText(file, countLabel(file.words, 'word')) : tab.title}
        </span>
        <ToolbarSpacer />
        <ToolbarTool
          label={isRaw ? 'Rendered view' : 'Raw markdown'}
          active={isRaw}
          disabled={!file}
          onClick={() => setRaw(!isRaw)}
        >
          <Code aria-hidden="true" />
        </ToolbarTool>
        <CopyTextButton file={file} label="Copy source" />
      </ViewerToolbar>
      {file ? (
        <>
          <TextArea tab={tab} ref={area} part={isRaw ? 'source' : 'document'} text={file.text}>
            {isRaw ? (
              <PlainText text={file.text} />
            ) : (
              <article className="mx-auto max-w-180 px-6 py-8">
                <MarkdownView
                  gradual
                  className="markdown-document"
                  content={file.text}
                  baseDir={path === null ? undefined : parentPath(path)}
                />
              </article>
            )}
          </TextArea>
          <SelectionToChat
            containerRef={area}
            sourcePath={tab.src}
            sourceName={tab.title}
            locate={(range) => (isRaw ? null : sectionLocator(range, area.current))}
          />
          <TruncationNote size={file.size} />
        </>
      ) : (
        <ViewerStatePanel loading={!error} error={error} />
      )}
    </ViewerFrame>
  );
}
