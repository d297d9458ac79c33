import { type KeyboardEvent, type MouseEvent, useEffect, useId, useRef, useState } from 'react';
import { useStore } from 'zustand';
import type { ExplorerEntry } from '../../../../shared/records/files';
import { cn } from '../../../kit/cn';
import type { Command } from '../../../kit/commands/command';
import { isWriting, usePageCommands } from '../../../kit/commands/keys';
import { LetterSearch } from '../../../kit/menus/LetterSearch';
import { tabsUnder } from '../../tabs/EditorTabsStore';
import { noteOpening, openedFileToRead } from '../actions/openedFile';
import { TrashQuestion } from '../actions/TrashQuestion';
import { followClipboard } from '../actions/treeClipboard';
import { ExplorerEditRow } from '../naming/ExplorerEditRow';
import { RenameInput } from '../naming/RenameInput';
import { ExplorerStore } from '../state/ExplorerStore';
import { DirStatusRow } from './DirStatusRow';
import { ExplorerRow } from './ExplorerRow';
import { startExplorerDrag } from './explorerDrag';
import { ROW_HEIGHT } from './TreeIndent';
import { neighbourOf, treeStep } from './treeKeys';
import { folderOfRow } from './treeRows';
import { useTreeDrop } from './useTreeDrop';
import { useTreeMenu } from './useTreeMenu';
import { useTreeRows } from './useTreeRows';

export interface FileTreeProps {
  readonly rootPath: string;
  onOpenFile(path: string): void;
}

/** Moves a file to the trash while the document that a click on it has opened has the focus. */
const TRASH_OPENED: Command<(path: string) => void> = {
  id: 'trashFile',
  label: 'Move to the trash',
  keys: ['Delete', 'Mod+Backspace'],
  when: () => openedFileToRead() !== null,
  run(trash) {
    const path = openedFileToRead();
    if (path !== null) trash(path);
  },
};

export function FileTree({ rootPath, onOpenFile }: FileTreeProps) {
  const explorer = useStore(ExplorerStore);
  const { selected, renaming, recentlyAdded, select, toggle } = explorer;
  const { ref, rows, positions, drawn, slots } = useTreeRows(rootPath, explorer);
  const selectedAt = selected === null ? -1 : (positions.get(selected) ?? -1);
  const trashing = useRef<string | null>(null);
  const [asked, setAsked] = useState<string | null>(null);
  const [search] = useState(() => new LetterSearch());
  /** Path of the entry that typed letters have selected. */
  const found = useRef<string | null>(null);
  const id = useId();

  useEffect(() => (ref.current ? followClipboard(ref.current) : undefined), [ref]);

  /** Returns the window coordinate at which the first row begins. */
  const topOfRows = () => (ref.current ? ref.current.getBoundingClientRect().top - ref.current.scrollTop : 0);
  const rowAt = (clientY: number) => rows[Math.floor((clientY - topOfRows()) / ROW_HEIGHT)];
  const { target, handlers } = useTreeDrop((clientY) => {
    const row = rowAt(clientY);
    return row ? folderOfRow(row) : rootPath;
  });

  function pick({ path, kind }: ExplorerEntry) {
    found.current = null;
    select(path);
    if (kind === 'folder') toggle(path);
    else openFile(path);
  }

  function openFile(path: string) {
    noteOpening();
    onOpenFile(path);
  }

  async function trashFromTree(path: string) {
    // If the key is pressed twice, the first request may still be running.
    if (trashing.current === path) return;
    trashing.current = path;
    const neighbour = neighbourOf(rows, positions.get(path) ?? -1);
    const { trashed } = await explorer.trashEntries([path]);
    trashing.current = null;
    if (trashed.length > 0 && ExplorerStore.getState().selected === null) select(neighbour);
  }

  /** Moves an item to the trash after a key, which may have been pressed by mistake: asks first if the item is open. */
  function askToTrash(path: string) {
    if (tabsUnder(path).length > 0) setAsked(path);
    else void trashFromTree(path);
  }

  const { openMenu, menu } = useTreeMenu(ref, rootPath, trashFromTree);
  usePageCommands([TRASH_OPENED], askToTrash);

  /** Selects the next entry whose name begins with the typed letters. */
  function findTyped(letter: string) {
    const names = rows.map((row) => (row.kind === 'entry' ? row.entry.name : ''));
    const row = rows[search.find(letter, names, selectedAt)];
    if (row?.kind !== 'entry') return;
    select(row.entry.path);
    found.current = row.entry.path;
  }

  function onKeyDown(event: KeyboardEvent) {
    if (event.target !== ref.current) return;
    if (isWriting(event.nativeEvent) || (event.key === ' ' && search.isRunning)) {
      event.preventDefault();
      findTyped(event.key);
      return;
    }
    const pageRows = Math.floor(event.currentTarget.clientHeight / ROW_HEIGHT) - 1;
    const step = treeStep(event, rows, selectedAt, pageRows, dolva.platform);
    if (!step) return;
    event.preventDefault();
    search.clear();
    if (step.kind !== 'trash') found.current = null;
    if (step.kind === 'open') pick(step.entry);
    else if (step.kind === 'rename') explorer.beginRename(step.path);
    else if (step.kind !== 'trash') explorer[step.kind](step.path);
    // After typed letters, the user may want to delete the last word. Holding the key down would otherwise delete the
    // whole folder, entry by entry.
    else if (step.path !== found.current && !event.repeat) askToTrash(step.path);
  }

  function onContextMenu(event: MouseEvent) {
    event.preventDefault();
    // The menu key reports no mouse button, and the browser doesn't know the position of the selected row.
    const byKey = event.button < 0 && selectedAt >= 0;
    const y = byKey ? topOfRows() + (selectedAt + 1) * ROW_HEIGHT : event.clientY;
    const row = byKey ? rows[selectedAt] : rowAt(y);
    const entry = row?.kind === 'entry' ? row.entry : null;
    if (entry) select(entry.path);
    openMenu(entry, event.clientX, y);
  }

  return (
    <>
      <div
        ref={ref}
        role="tree"
        tabIndex={0}
        aria-label="Project files"
        aria-activedescendant={selectedAt >= 0 ? `${id}-${selectedAt}` : undefined}
        className={cn(
          'group/tree scroll-quiet focus-inset contain-strict relative min-h-0 flex-1 overflow-y-auto',
          // With a selection, the selected row shows that the tree has the focus.
          selectedAt < 0 ? 'focus-visible:outline-1 focus-visible:outline-track' : 'outline-transparent!',
          target === rootPath && 'bg-accent/8',
        )}
        onKeyDown={onKeyDown}
        onContextMenu={onContextMenu}
        onClick={({ target: pressed, clientY, detail }) => {
          // The second click of a double-click would close the folder again.
          if (detail === 2) return;
          // Assistive technology may click a row without coordinates.
          const item = pressed instanceof Element ? pressed.closest('[role="treeitem"]') : null;
          const row = item ? rows[Number(item.id.slice(id.length + 1))] : rowAt(clientY);
          if (row?.kind === 'entry') pick(row.entry);
          else if (!row) select(null);
        }}
        onDragStart={(event) => {
          const row = rowAt(event.clientY);
          if (row?.kind === 'entry') startExplorerDrag(event, row.entry);
        }}
        {...handlers}
      >
        <div role="presentation" className="relative" style={{ height: rows.length * ROW_HEIGHT + 8 }}>
          {drawn.map((at) => {
            const row = rows[at];
            if (row?.kind === 'entry') {
              const { key, entry, depth, expanded } = row;
              return (
                <ExplorerRow
                  // Rows share elements while scrolling, but the row being renamed keeps its own, so that the
                  // typed text stays with it.
                  key={key === renaming ? key : at % slots}
                  id={`${id}-${at}`}
                  row={at}
                  depth={depth}
                  entry={entry}
                  expanded={expanded}
                  selected={key === selected}
                  isTarget={key === target}
                  flashing={recentlyAdded[key] === true}
                  nameInput={key === renaming && <RenameInput entry={entry} />}
                />
              );
            }
            if (row?.kind === 'create') {
              return (
                <ExplorerEditRow
                  key={`create ${row.creating.id}`}
                  row={at}
                  content={row}
                  onOpenFile={openFile}
                />
              );
            }
            return row && <DirStatusRow key={row.key} row={at} status={row} />;
          })}
        </div>
      </div>
      {menu}
      <TrashQuestion
        path={asked}
        onClose={() => setAsked(null)}
        onTrash={trashFromTree}
        focusExplorer={() => ref.current?.focus()}
      />
    </>
  );
}
