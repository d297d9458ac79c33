import { type KeyboardEvent, useCallback, useEffect, useId, useMemo } from 'react';
import { useStore } from 'zustand';
import type { ExplorerEntry } from '../../../shared/records/files';
import { cn } from '../../kit/cn';
import { useVisibleRows } from '../layout/useVisibleRows';
import { DirStatusRow } from './DirStatusRow';
import { ExplorerRow } from './ExplorerRow';
import { ExplorerStore } from './ExplorerStore';
import { ExplorerToolbar } from './ExplorerToolbar';
import { ROW_HEIGHT } from './TreeIndent';
import { treeStep } from './treeKeys';
import { flattenExplorerRows } from './treeRows';
import { watchExplorerChanges } from './watchExplorerChanges';

export interface ExplorerTreeProps {
  readonly rootPath: string;
  readonly rootName: string;
  onOpenFile(path: string): void;
}

export function ExplorerTree({ rootPath, rootName, onOpenFile }: ExplorerTreeProps) {
  const rootMissing = useStore(ExplorerStore, (state) => state.rootMissing);
  const dirs = useStore(ExplorerStore, (state) => state.dirs);
  const expanded = useStore(ExplorerStore, (state) => state.expanded);
  const selected = useStore(ExplorerStore, (state) => state.selected);
  // Of a folder that has gone nobody can say that it is empty.
  const unknown = rootMissing && !dirs[rootPath]?.entries.length;
  const rows = useMemo(
    () => (unknown ? [] : flattenExplorerRows(rootPath, dirs, expanded)),
    [unknown, rootPath, dirs, expanded],
  );
  const at = useMemo(() => rows.findIndex((row) => row.key === selected), [rows, selected]);
  const { ref, first, end, reveal } = useVisibleRows(rows.length, ROW_HEIGHT);
  const id = useId();

  useEffect(watchExplorerChanges, []);
  useEffect(() => ExplorerStore.getState().init(rootPath), [rootPath]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new selection scrolls, not rows that move it
  useEffect(() => reveal(at), [selected]);

  const pick = useCallback(
    (entry: ExplorerEntry) => {
      const { select, toggle } = ExplorerStore.getState();
      select(entry.path);
      if (entry.kind === 'folder') toggle(entry.path);
      else onOpenFile(entry.path);
    },
    [onOpenFile],
  );

  function onKeyDown(event: KeyboardEvent) {
    const step = treeStep(event, rows, at, dolva.platform);
    if (!step || event.target !== ref.current) return;
    event.preventDefault();
    const explorer = ExplorerStore.getState();
    if (step.kind === 'open') pick(step.row.entry);
    else explorer[step.kind](step.path);
  }

  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <ExplorerToolbar rootName={rootName} rootPath={rootPath} />
      {rootMissing && (
        <p role="alert" className="mx-2 mb-1 rounded-md bg-warning-soft px-2 py-1 text-sm text-warning">
          This folder was moved or deleted.
        </p>
      )}
      <div
        ref={ref}
        role="tree"
        tabIndex={0}
        aria-label="Project files"
        aria-activedescendant={at >= 0 ? `${id}-${at}` : undefined}
        className={cn(
          'group/tree scroll-quiet focus-inset contain-strict relative min-h-0 flex-1 overflow-y-auto',
          // The selected row itself shows where the keyboard is.
          at < 0 ? 'focus-visible:outline-1 focus-visible:outline-line-strong' : 'outline-transparent!',
        )}
        onKeyDown={onKeyDown}
        onMouseDown={(event) => {
          if (!(event.target instanceof Element && event.target.closest('[role=treeitem]'))) return;
          // Rows come and go with scrolling, so the tree itself holds the focus.
          event.preventDefault();
          event.currentTarget.focus({ preventScroll: true });
        }}
        onClick={(event) => {
          const onRow = event.target instanceof Element && event.target.closest('[role=treeitem], button');
          if (!onRow) ExplorerStore.getState().select(null);
        }}
      >
        <div role="presentation" className="relative" style={{ height: rows.length * ROW_HEIGHT + 8 }}>
          {rows
            .slice(first, end)
            .map((row, offset) =>
              row.kind === 'entry' ? (
                <ExplorerRow
                  key={row.key}
                  id={`${id}-${first + offset}`}
                  row={first + offset}
                  depth={row.depth}
                  entry={row.entry}
                  expanded={row.expanded}
                  selected={row.key === selected}
                  onPick={pick}
                />
              ) : (
                <DirStatusRow key={row.key} row={first + offset} status={row} />
              ),
            )}
        </div>
      </div>
    </div>
  );
}
