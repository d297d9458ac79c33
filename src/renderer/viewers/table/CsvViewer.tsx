import { ChevronLeft, ChevronRight } from 'lucide-react';
import { buildSettings } from '../../app/buildSettings';
import { readFileBytes, useSource } from '../../app/files/fileBytes';
import { ViewerStatePanel } from '../../app/tabs/ViewerStatePanel';
import type { ViewerProps } from '../../app/tabs/viewer';
import { ToolbarSpacer, ToolbarTool, ViewerFrame, ViewerToolbar } from '../../kit/controls/toolbar';
import { countLabel } from '../../kit/text/text';
import { WorkerCalls } from '../kit/workerCalls';
import type { CsvPage } from './CsvText';
import type { CsvCalls } from './csvWorker';
import CsvWorker from './csvWorker?worker';
import { csvLocator } from './locators';
import { COLUMN_LIMIT, columnsText, PAGE_ROWS } from './rows';
import { SelectableTable } from './SelectableTable';
import { usePart } from './usePart';

async function openCsv(source: string, signal: AbortSignal) {
  const bytes = await readFileBytes(source, signal);
  const worker = new WorkerCalls<CsvCalls>(new CsvWorker(), signal);
  const delimiter = /\.tsv$/i.test(source) ? '\t' : undefined;
  const csv = await worker.call('open', [bytes, delimiter, buildSettings().language], {
    transfer: [bytes.buffer],
  });
  return {
    ...csv,
    pages: {
      count: pageCountOf(csv.rowCount),
      load: (index: number) => worker.call('page', [index]),
    },
    wholeTable: () => worker.call('wholeTable', []),
  };
}

export function CsvViewer({ tab }: ViewerProps) {
  const { value: csv, error } = useSource(tab.src, openCsv, 'Failed to parse CSV');
  const [shown, show] = usePart(tab, csv?.pages);
  return (
    <ViewerFrame>
      <ViewerToolbar>
        <span className="truncate px-1.5">
          {shown ? countLabel(shown.part.columnCount, 'column') : tab.title}
        </span>
        <ToolbarSpacer />
        {csv && shown && csv.rowCount > 0 && (
          <Pages rowCount={csv.rowCount} index={shown.index} onShow={show} />
        )}
      </ViewerToolbar>
      {csv && shown ? (
        <SelectableTable
          key={shown.index}
          tab={tab}
          part={String(shown.index)}
          header={csv.header}
          rows={shown.part.rows}
          startIndex={shown.index * PAGE_ROWS + 1}
          footer={footerOf(csv.rowCount, shown.part.columnCount, shown.index)}
          locate={(cells) => csvLocator(cells, csv.header)}
          hasHeaderRow
          cutNotice={cutNoticeOf(csv.rowCount, shown.part, shown.index)}
          loadWhole={csv.wholeTable}
        />
      ) : (
        <ViewerStatePanel loading={!error} error={error} />
      )}
    </ViewerFrame>
  );
}

function footerOf(rowCount: number, columnCount: number, index: number): string {
  const pages = pageCountOf(rowCount);
  const place =
    pages > 1 ? `Page ${index + 1} of ${pages} · ${PAGE_ROWS} rows per page` : countLabel(rowCount, 'row');
  return columnCount > COLUMN_LIMIT ? `${place} · ${columnsText(columnCount)}` : place;
}

/** Returns the notice for a copy of only this page, or null if it shows the whole table. */
function cutNoticeOf(rowCount: number, { rows, columnCount }: CsvPage, index: number): string | null {
  const columns = columnCount > COLUMN_LIMIT ? `Copied the ${columnsText(columnCount)}. ` : '';
  if (rows.length === rowCount) return columns ? columns.trim() : null;
  const first = index * PAGE_ROWS + 1;
  const [from, to, total] = [first, first + rows.length - 1, rowCount].map((row) => row.toLocaleString());
  return `${columns}Copied rows ${from}–${to} of ${total}. The other pages are not included.`;
}

const pageCountOf = (rowCount: number) => Math.max(1, Math.ceil(rowCount / PAGE_ROWS));

interface PagesProps {
  readonly rowCount: number;
  readonly index: number;
  onShow(index: number): void;
}

function Pages({ rowCount, index, onShow }: PagesProps) {
  const first = index * PAGE_ROWS + 1;
  const last = Math.min(rowCount, first + PAGE_ROWS - 1);
  const [from, to, total] = [first, last, rowCount].map((row) => row.toLocaleString());
  return (
    <>
      <span className="px-1.5 tabular-nums">{`rows ${from}–${to} of ${total}`}</span>
      <ToolbarTool label="Previous page" disabled={index === 0} onClick={() => onShow(index - 1)}>
        <ChevronLeft aria-hidden="true" />
      </ToolbarTool>
      <ToolbarTool
        label="Next page"
        disabled={index === pageCountOf(rowCount) - 1}
        onClick={() => onShow(index + 1)}
      >
        <ChevronRight aria-hidden="true" />
      </ToolbarTool>
    </>
  );
}
