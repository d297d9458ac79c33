import { FileArchive } from 'lucide-react';
import { buildSettings } from '../../app/buildSettings';
import { readFileBytes, useSource } from '../../app/files/fileBytes';
import { ViewerStatePanel } from '../../app/tabs/ViewerStatePanel';
import type { ViewerProps } from '../../app/tabs/viewer';
import { ViewerFrame, ViewerToolbar } from '../../kit/controls/toolbar';
import { formatBytes } from '../../kit/text/text';
import { WorkerCalls } from '../kit/workerCalls';
import { ZipEntryList } from './ZipEntryList';
import type { ZipCalls } from './zipWorker';
import ZipWorker from './zipWorker?worker';

async function openZip(source: string, signal: AbortSignal) {
  const bytes = await readFileBytes(source, signal);
  const size = bytes.length;
  const worker = new WorkerCalls<ZipCalls>(new ZipWorker(), signal);
  const { names, sizes } = await worker.call('list', [bytes, buildSettings().language], {
    transfer: [bytes.buffer],
  });
  return { size, entries: names.map((name, at) => ({ name, size: sizes[at] ?? 0 })) };
}

export function ZipViewer({ tab }: ViewerProps) {
  const { value: archive, error } = useSource(tab.src, openZip, 'Could not read this zip archive');
  return (
    <ViewerFrame>
      <ViewerToolbar className="gap-2 px-3">
        <FileArchive aria-hidden="true" className="size-4 shrink-0 text-ink-3" />
        <span className="truncate">{tab.title}</span>
        {archive && <span className="shrink-0 text-ink-3 tabular-nums">{formatBytes(archive.size)}</span>}
      </ViewerToolbar>
      {archive ? (
        <ZipEntryList tabId={tab.id} entries={archive.entries} />
      ) : (
        <ViewerStatePanel loading={!error} error={error} />
      )}
    </ViewerFrame>
  );
}
