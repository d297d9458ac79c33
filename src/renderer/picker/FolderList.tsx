import { type KeyboardEvent, type RefObject, useEffect, useId, useState } from 'react';
import { useStore } from 'zustand';
import type { StoreApi } from 'zustand/vanilla';
import type { DialogRequest } from '../../shared/pageWire';
import { useVisibleRows } from '../app/layout/useVisibleRows';
import { cn } from '../kit/cn';
import { BusyRing } from '../kit/loading/BusyRing';
import { LetterSearch } from '../kit/menus/LetterSearch';
import { FolderRow, ROW_HEIGHT } from './FolderRow';
import type { FileDialog } from './fileDialog';
import { NOTHING, pickOne, pickRange, togglePick } from './selection';

export interface FolderListProps {
  readonly dialog: StoreApi<FileDialog>;
  readonly request: DialogRequest;
  readonly listRef: RefObject<HTMLDivElement | null>;
  /** Called when the user types "/", "~" or ".", which begins a path. A dot within a name doesn't. */
  onTypePath(): void;
}

export function FolderList({ dialog, request, listRef, onTypePath }: FolderListProps) {
  const rows = useStore(dialog, (state) => state.rows);
  const pickable = useStore(dialog, (state) => state.pickable);
  const selection = useStore(dialog, (state) => state.selection);
  const folder = useStore(dialog, (state) => state.folder);
  const unlisted = folder?.unlisted ?? 0;
  const reading = useStore(dialog, (state) => state.reading);
  const { ref, first, end, reveal } = useVisibleRows(rows.length, ROW_HEIGHT);
  const [search] = useState(() => new LetterSearch());
  const id = useId();

  // biome-ignore lint/correctness/useExhaustiveDependencies: each folder is shown from its top.
  useEffect(() => {
    if (ref.current) ref.current.scrollTop = 0;
  }, [folder?.path]);
  useEffect(() => reveal(selection.cursor), [reveal, selection.cursor]);

  function moveTo(row: number, extend: boolean) {
    if (pickable === 0) return;
    const to = Math.min(Math.max(row, 0), pickable - 1);
    dialog.getState().select(extend && request.several ? pickRange(selection, to) : pickOne(to));
  }

  function findTyped(letter: string) {
    const names = rows.slice(0, pickable).map(({ name }) => name);
    const row = search.find(letter, names, selection.cursor);
    if (row >= 0) moveTo(row, false);
  }

  function onKeyDown(event: KeyboardEvent) {
    const { key, shiftKey } = event;
    const { cursor } = selection;
    const page = Math.floor((ref.current?.clientHeight ?? 0) / ROW_HEIGHT) - 1;
    if (event.ctrlKey || event.metaKey) {
      if (key !== 'a' || !request.several || pickable === 0) return;
      dialog.getState().select(pickRange({ ...NOTHING, anchor: 0 }, pickable - 1));
    } else if (event.altKey) return;
    else if (key === 'ArrowDown') moveTo(cursor + 1, shiftKey);
    else if (key === 'ArrowUp') moveTo(cursor < 0 ? pickable - 1 : cursor - 1, shiftKey);
    else if (key === 'PageDown') moveTo(cursor + page, shiftKey);
    else if (key === 'PageUp') moveTo(cursor - page, shiftKey);
    else if (key === 'Home') moveTo(0, shiftKey);
    else if (key === 'End') moveTo(pickable - 1, shiftKey);
    else if (key === 'Backspace') void dialog.getState().up();
    else if (key === 'Enter') {
      // Letters typed next are meant for the folder that opens.
      search.clear();
      if (selection.picked.size > 1) void dialog.getState().confirm();
      else void dialog.getState().enter(cursor);
    } else if (/^[/~.]$/.test(key) && !(key === '.' && search.isRunning)) {
      // The browser then writes the character into the path field.
      onTypePath();
      return;
    } else if (key.length === 1) findTyped(key);
    else return;
    event.preventDefault();
  }

  function onRowClick(row: number, event: { ctrlKey: boolean; metaKey: boolean; shiftKey: boolean }) {
    if (row >= pickable) return;
    const { select } = dialog.getState();
    if (request.several && event.shiftKey) select(pickRange(selection, row));
    else if (request.several && (event.ctrlKey || event.metaKey)) select(togglePick(selection, row));
    else select(pickOne(row));
  }

  return (
    <div
      ref={(box) => {
        ref.current = box;
        listRef.current = box;
      }}
      role="listbox"
      tabIndex={0}
      aria-label="Files and folders"
      aria-multiselectable={request.several}
      aria-busy={reading}
      aria-activedescendant={selection.cursor >= 0 ? `${id}-${selection.cursor}` : undefined}
      className={cn(
        'group/list focus-inset contain-strict relative min-h-0 flex-1 overflow-y-auto rounded-sm',
        // The selected row shows that the list has the focus.
        selection.cursor < 0 ? 'focus-visible:outline-1 focus-visible:outline-track' : 'outline-transparent!',
      )}
      onKeyDown={onKeyDown}
      onMouseDown={(event) => {
        if (event.target === ref.current) return;
        // The list itself keeps the focus, because its rows are removed when they are scrolled out of view.
        event.preventDefault();
        event.currentTarget.focus({ preventScroll: true });
      }}
      onClick={(event) => event.target === ref.current && dialog.getState().select(NOTHING)}
    >
      <div
        role="presentation"
        className="pointer-events-none relative"
        style={{ height: (rows.length + (unlisted > 0 ? 1 : 0)) * ROW_HEIGHT }}
      >
        {rows.slice(first, end).map((item, at) => (
          <FolderRow
            key={item.path}
            id={`${id}-${first + at}`}
            item={item}
            row={first + at}
            count={rows.length}
            selected={selection.picked.has(first + at)}
            disabled={first + at >= pickable}
            onClick={onRowClick}
            onDoubleClick={(row) => void dialog.getState().enter(row)}
          />
        ))}
        {unlisted > 0 && (
          <p className="absolute inset-x-2 bottom-0 text-ink-3 leading-7">
            … and {unlisted.toLocaleString()} more files
          </p>
        )}
      </div>
      {rows.length === 0 && (
        <p className="pointer-events-none absolute inset-0 flex items-center justify-center text-ink-3">
          {reading ? <BusyRing className="animate-fade-in" /> : folder && 'This folder is empty'}
        </p>
      )}
    </div>
  );
}
