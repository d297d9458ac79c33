import { readFileBytes, useSource } from '../../app/files/fileBytes';
import { ViewerStatePanel } from '../../app/tabs/ViewerStatePanel';
import type { ViewerProps } from '../../app/tabs/viewer';
import { cn } from '../../kit/cn';
import { ViewerFrame, ViewerToolbar } from '../../kit/controls/toolbar';
import { showWhole } from '../../kit/showWhole';
import { countLabel } from '../../kit/text/text';
import { MissingParts } from '../kit/MissingParts';
import { WorkerCalls } from '../kit/workerCalls';
import { sheetLocator } from './locators';
import { COLUMN_LIMIT, columnsText, SHEET_ROW_LIMIT } from './rows';
import { SelectableTable } from './SelectableTable';
import type { SheetCalls } from './sheetWorker';
import SheetWorker from './sheetWorker?worker';
import { usePart } from './usePart';
import type { Sheet } from './Workbook';

async function openWorkbook(source: string, signal: AbortSignal) {
  const bytes = await readFileBytes(source, signal);
  const worker = new WorkerCalls<SheetCalls>(new SheetWorker(), signal);
  const opened = await worker.call('open', [bytes], { transfer: [bytes.buffer] });
  // If a sheet can't be read, the others can still be shown.
  const load = (index: number): Promise<Sheet | string> =>
    worker.call('sheet', [index]).catch(({ message }: Error) => message);
  return { ...opened, count: opened.names.length, load };
}

/** Maximum number of sheets with a button. The page can't lay out tens of thousands. */
const MAX_SHEETS = 500;

export function SheetViewer({ tab }: ViewerProps) {
  const { value: workbook, error } = useSource(tab.src, openWorkbook, 'Failed to parse workbook');
  const [shown, show] = usePart(tab, workbook ?? undefined);
  const names = workbook?.names ?? [];
  const name = names[shown?.index ?? 0] ?? '';
  const part = shown?.part;
  return (
    <ViewerFrame>
      <ViewerToolbar>
        {names.length === 0 && <span className="truncate px-1.5">{tab.title}</span>}
        {names.slice(0, MAX_SHEETS).map((sheet, index) => (
          <button
            key={sheet}
            ref={index === shown?.index ? showWhole : undefined}
            type="button"
            aria-pressed={index === shown?.index}
            className={cn(
              'focus-inset h-7 shrink-0 rounded-md px-2.5 hover:bg-hover hover:text-ink',
              index === shown?.index && 'bg-pressed text-ink',
            )}
            onClick={() => show(index)}
          >
            {sheet}
          </button>
        ))}
        {names.length > MAX_SHEETS && (
          <span className="px-2.5">
            {`Showing first ${MAX_SHEETS} of ${countLabel(names.length, 'sheet')}`}
          </span>
        )}
      </ViewerToolbar>
      {typeof part === 'object' ? (
        <SelectableTable
          key={name}
          tab={tab}
          part={name}
          {...part}
          footer={footerOf(part)}
          cutNotice={cutNoticeOf(part)}
          locate={(cells) => sheetLocator(cells, name, part.header)}
        />
      ) : (
        <ViewerStatePanel loading={!error} error={error ?? part} />
      )}
      <MissingParts
        parts={{ chart: workbook?.chartCount ?? 0, picture: workbook?.pictureCount ?? 0 }}
        className="border-t"
      />
    </ViewerFrame>
  );
}

function footerOf({ rowCount, columnCount, hidden }: Sheet): string {
  const rows =
    rowCount > SHEET_ROW_LIMIT
      ? `Showing first ${SHEET_ROW_LIMIT.toLocaleString()} of ${countLabel(rowCount, 'row')}`
      : countLabel(rowCount, 'row');
  const grey = [hidden?.rows.size && 'rows', hidden?.columns.size && 'columns'].filter(Boolean).join(' and ');
  return [rows, columnCount > 0 && columnsText(columnCount), grey && `Hidden ${grey} are grey`]
    .filter(Boolean)
    .join(' · ');
}

/** Returns the notice for a copy of all shown cells, or null if these are the whole sheet. */
function cutNoticeOf({ rows, rowCount, columnCount }: Sheet): string | null {
  const cuts = [
    rowCount > rows.length && `first ${rows.length.toLocaleString()} of ${countLabel(rowCount, 'row')}`,
    columnCount > COLUMN_LIMIT && columnsText(columnCount),
  ].filter((cut) => cut !== false);
  return cuts.length > 0 ? `Copied the ${cuts.join(' and the ')}. The others are not included.` : null;
}
