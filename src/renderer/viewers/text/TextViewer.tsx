import { useRef } from 'react';
import { useSource } from '../../app/files/fileBytes';
import { useFileVersion } from '../../app/tabs/EditorTabsStore';
import { ViewerStatePanel } from '../../app/tabs/ViewerStatePanel';
import type { ViewerProps } from '../../app/tabs/viewer';
import { ToolbarSpacer, ViewerFrame, ViewerToolbar } from '../../kit/controls/toolbar';
import { countLabel } from '../../kit/text/text';
import { PlainText } from './PlainText';
import { readText } from './readText';
import { CopyTextButton, sizeText, TextArea, TruncationNote } from './TextParts';

async function readLines(source: string, signal: AbortSignal) {
  const file = await readText(source, signal);
  return { ...file, lines: file.text === '' ? 0 : file.text.split('\n').length };
}

export function TextViewer({ tab }: ViewerProps) {
  const area = useRef<HTMLDivElement>(null);
  const version = useFileVersion(tab);
  const { value: file, error } = useSource(tab.src, readLines, 'Failed to read file', version);
  return (
    <ViewerFrame>
      <ViewerToolbar>
        <span className="truncate px-1.5 tabular-nums">
          {file ? sizeText(file, countLabel(file.lines, 'line')) : tab.title}
        </span>
        <ToolbarSpacer />
        <CopyTextButton file={file} label="Copy" />
      </ViewerToolbar>
      {file ? (
        <>
          <TextArea tab={tab} ref={area} text={file.text}>
            <PlainText text={file.text} isProse={/\.txt$/i.test(tab.src ?? '')} />
          </TextArea>
          <TruncationNote size={file.size} />
        </>
      ) : (
        <ViewerStatePanel loading={!error} error={error} />
      )}
    </ViewerFrame>
  );
}
