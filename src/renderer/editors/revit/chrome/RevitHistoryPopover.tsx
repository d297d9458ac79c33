import { Undo2 } from 'lucide-react';
import { type ReactNode, useEffect, useMemo } from 'react';
import { cn } from '../../../kit/cn';
import { BusyRing } from '../../../kit/loading/BusyRing';
import { PopoverContent } from '../../../kit/menus/Popover';
import { countLabel } from '../../../kit/text/text';
import { useRevit, useRevitEditor } from '../editorContext';
import type { RevitDocStore, RevitHistoryEntry } from '../editorTypes';
import { type HistoryRow, revitHistoryRows, undoableRow, withJournal } from '../edits/historyRows';

/** Maximum number of journal lines that are read, and of rows shown. */
const MAX_ROWS = 100;

export interface RevitHistoryPopoverProps {
  readonly section: 'pending' | 'changes';
  /**
   * Returns whether an element is one of the buttons that open the popover. Pressing them must not close it
   * as an outside click.
   */
  isOwnButton(target: EventTarget | null): boolean;
}

/** Shows the edits that wait for the agent, and past changes of the document with their source. */
export function RevitHistoryPopover({ section, isOwnButton }: RevitHistoryPopoverProps) {
  const { store } = useRevitEditor();
  const isLoaded = useRevit((state) => state.historyLoaded);
  const history = useRevit((state) => state.history);
  const hasPending = useRevit(({ pendingOps }) => pendingOps.length > 0);
  useEffect(() => {
    if (!isLoaded) void readHistory(store);
  }, [store, isLoaded]);
  const [rows, earlier] = useMemo(() => {
    const rowsOf = (isEarlier: boolean) =>
      revitHistoryRows(history.filter(({ unattributed = false }) => unattributed === isEarlier)).slice(
        0,
        MAX_ROWS,
      );
    return [rowsOf(false), rowsOf(true)];
  }, [history]);

  return (
    <PopoverContent
      side="top"
      align="end"
      aria-label="History"
      className="flex max-h-96 w-[420px] flex-col gap-2 p-0 text-sm"
      onInteractOutside={(event) => {
        if (isOwnButton(event.target)) event.preventDefault();
      }}
    >
      <h2 className="flex h-8 shrink-0 items-center gap-2 border-line border-b px-3 font-medium">
        History {!isLoaded && <BusyRing className="size-3" />}
      </h2>
      <div className="flex flex-col gap-3 overflow-y-auto px-3 pb-3">
        {(hasPending || section === 'pending') && <Pending />}
        <Section title="Changes">
          {isLoaded && rows.length === 0 && (
            <p className="text-ink-3">No change recorded for this document yet</p>
          )}
          {rows.map((row) => (
            <HistoryLine key={row.key} row={row} canUndo={row === undoableRow(rows)} />
          ))}
        </Section>
        {earlier.length > 0 && (
          <Section
            title={`Earlier, from the folder's shared log (${earlier.length})`}
            className="border-line border-t pt-3"
          >
            <p className="text-ink-3">
              Logged before Dolva kept one log per model. These lines name no model, so some may belong to
              another model in this folder.
            </p>
            {earlier.map((row) => (
              <HistoryLine key={row.key} row={row} canUndo={false} />
            ))}
          </Section>
        )}
      </div>
    </PopoverContent>
  );
}

async function readHistory(store: RevitDocStore): Promise<void> {
  const journal = await dolva.revit.changes(store.getState().src, MAX_ROWS).catch(() => []);
  const { history, historyLoaded, setHistory } = store.getState();
  if (!historyLoaded) setHistory(withJournal(journal, history));
}

interface SectionProps {
  readonly title: string;
  readonly className?: string;
  readonly children: ReactNode;
}

function Section({ title, className, children }: SectionProps) {
  return (
    <section className={className}>
      <h3 className="mb-1 font-medium text-ink-3 text-xs">{title}</h3>
      {children}
    </section>
  );
}

const ROW = 'flex min-h-6 items-center gap-2';
const SMALL_BUTTON =
  'flex h-5 shrink-0 items-center gap-1 rounded-sm border border-line-strong px-1.5 text-xs not-disabled:hover:bg-hover disabled:opacity-50';

function Pending() {
  const { edits } = useRevitEditor();
  const pending = useRevit((state) => state.pendingOps);
  const agentBusy = useRevit((state) => state.agentBusy);
  return (
    <Section title={`Pending (${pending.length})`}>
      {pending.length === 0 && <p className="text-ink-3">Nothing queued</p>}
      {pending.map(({ id, label, ids, createdAt }) => (
        <div key={id} className={ROW}>
          <Time at={createdAt} />
          <span title={label} className="min-w-0 flex-1 truncate">
            {label}
          </span>
          <span className="text-ink-3 tabular-nums">{ids.length}</span>
          <button
            type="button"
            className={SMALL_BUTTON}
            disabled={agentBusy}
            title={agentBusy ? 'Dolva is working in this model' : 'Send this edit to Revit now'}
            onClick={() => void edits.applyPending(id)}
          >
            Apply
          </button>
          <button
            type="button"
            className={SMALL_BUTTON}
            title="Drop this edit"
            onClick={() => edits.discardPending(id)}
          >
            Discard
          </button>
        </div>
      ))}
    </Section>
  );
}

function Time({ at }: { readonly at: number }) {
  return (
    <time className="w-19 shrink-0 whitespace-nowrap text-ink-3 text-xs tabular-nums">
      {Number.isNaN(at) ? '' : new Date(at).toLocaleTimeString()}
    </time>
  );
}

const SOURCES: Readonly<Record<RevitHistoryEntry['source'], readonly [name: string, look: string]>> = {
  editor: ['You', 'bg-info-soft text-info'],
  revit: ['Revit', 'bg-hover text-ink-2'],
  agent: ['Dolva', 'bg-warning-soft text-warning'],
};

const TOLD_RESULTS: ReadonlySet<HistoryRow['result']> = new Set(['failed', 'refused', 'replayed']);

function HistoryLine({ row, canUndo }: { readonly row: HistoryRow; readonly canUndo: boolean }) {
  const { t, source, text, created, ids, result, revision } = row;
  const [name, look] = SOURCES[source];
  const isVoid = result === 'failed' || result === 'refused';
  return (
    <div title={revision ? `Revision ${revision}` : undefined} className={ROW}>
      <Time at={Date.parse(t)} />
      <span className={cn('w-11 shrink-0 rounded-xs text-center text-2xs leading-4', look)}>{name}</span>
      <span title={text} className={cn('min-w-0 flex-1 truncate', isVoid && 'text-ink-3 line-through')}>
        {text}
      </span>
      {created > 0 && (
        <span title={`${countLabel(created, 'element')} created`} className="text-success tabular-nums">
          +{created}
        </span>
      )}
      {ids > 0 && <span className="text-ink-3 tabular-nums">{ids}</span>}
      {TOLD_RESULTS.has(result) && <span className="text-ink-3">{result}</span>}
      {canUndo && <UndoButton />}
    </div>
  );
}

function UndoButton() {
  const { edits } = useRevitEditor();
  const isFree = useRevit(({ inflight, agentBusy }) => inflight === 0 && !agentBusy);
  return (
    <button
      type="button"
      className={SMALL_BUTTON}
      disabled={!isFree}
      title={isFree ? 'Undo the last change in Revit (Ctrl+Z)' : 'Wait for Revit'}
      onClick={() => void edits.undo()}
    >
      <Undo2 aria-hidden="true" className="size-3" /> Undo
    </button>
  );
}
