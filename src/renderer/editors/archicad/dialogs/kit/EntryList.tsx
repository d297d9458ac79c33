import {
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { useVisibleRows } from '../../../../app/layout/useVisibleRows';
import { cn } from '../../../../kit/cn';
import { isWriting } from '../../../../kit/commands/keys';
import { LetterSearch } from '../../../../kit/menus/LetterSearch';
import { DialogButton } from '../../chrome/dialogKit';
import { PlusIcon } from '../../chrome/icons/controls';

const ROW_HEIGHT = 24;

export interface ListRow {
  readonly id: string;
  /** Typed letters select the row whose name begins with them. */
  readonly name: string;
  /** Whether the row is a heading for the rows after it. Headings can't be selected. */
  readonly isHeading?: boolean;
  /** Level of indentation. */
  readonly depth?: number;
  readonly content: ReactNode;
}

export interface EntryListProps {
  readonly label: string;
  readonly rows: readonly ListRow[];
  readonly selected: string | null;
  /** Also called for a click on the selected row. */
  onSelect(id: string): void;
  /** Shown instead of the rows if there are none. */
  readonly children?: ReactNode;
}

/**
 * List with one selected row, which the user changes with the pointer, the arrow keys or by typing the first
 * letters. Space acts as a click on the selected row. Only visible rows are rendered, because there may be
 * thousands.
 */
export function EntryList(props: EntryListProps) {
  const { label, rows, selected, onSelect, children } = props;
  const id = useId();
  const selectedAt = rows.findIndex((row) => row.id === selected);
  const { ref, first, end, reveal } = useVisibleRows(rows.length, ROW_HEIGHT);
  useEffect(() => reveal(selectedAt), [reveal, selectedAt]);
  const [search] = useState(() => new LetterSearch());

  function onKeyDown(event: KeyboardEvent) {
    const entries = rows.filter(({ isHeading }) => !isHeading);
    const at = entries.findIndex((row) => row.id === selected);
    const last = entries.length - 1;
    const { key, nativeEvent } = event;
    if (key === ' ' && selected !== null && !search.isRunning) {
      event.preventDefault();
      onSelect(selected);
      return;
    }
    const steps: Readonly<Record<string, number>> = {
      ArrowDown: Math.min(at + 1, last),
      ArrowUp: at < 0 ? last : Math.max(at - 1, 0),
      Home: 0,
      End: last,
    };
    const isLetter = key === ' ' || isWriting(nativeEvent);
    const names = () => entries.map(({ name }) => name);
    const next = isLetter ? search.find(key, names(), at) : steps[key];
    const entry = next === undefined ? undefined : entries[next];
    if (!entry) return;
    event.preventDefault();
    if (entry.id !== selected) onSelect(entry.id);
  }

  return (
    <div
      ref={ref}
      role="listbox"
      tabIndex={0}
      aria-label={label}
      aria-activedescendant={selectedAt >= 0 ? `${id}-${selectedAt}` : undefined}
      className="focus-inset min-h-0 flex-1 overflow-y-auto rounded-[6px] border border-(--ac-field-edge) bg-(--ac-field) px-1"
      onKeyDown={onKeyDown}
      onMouseDown={(event) => {
        if (event.target === event.currentTarget) return;
        // Keeps the focus on the list itself, which handles the keys for its rows.
        event.preventDefault();
        event.currentTarget.focus({ preventScroll: true });
      }}
      onClick={({ target, detail }) => {
        const row = target instanceof Element ? target.closest('[role=option]') : null;
        const entry = row && rows[Number(row.id.slice(id.length + 1))];
        // A double click counts as a single click.
        if (entry && detail < 2) onSelect(entry.id);
      }}
    >
      {rows.length === 0 ? (
        children
      ) : (
        <div role="presentation" className="relative" style={{ height: rows.length * ROW_HEIGHT }}>
          {rows.slice(first, end).map((row, place) => {
            const at = first + place;
            return (
              <Row
                key={row.id}
                id={`${id}-${at}`}
                row={row}
                top={at * ROW_HEIGHT}
                isSelected={at === selectedAt}
              />
            );
          })}
        </div>
      )}
    </div>
  );
}

interface RowProps {
  readonly id: string;
  readonly row: ListRow;
  readonly top: number;
  readonly isSelected: boolean;
}

function Row({ id, row: { isHeading, depth = 0, content }, top, isSelected }: RowProps) {
  const place = { top, height: ROW_HEIGHT, paddingLeft: 8 + 14 * depth };
  if (isHeading) {
    return (
      <div
        role="presentation"
        className="absolute inset-x-0 truncate pt-1.5 text-(--ac-text-2) text-xs"
        style={place}
      >
        {content}
      </div>
    );
  }
  return (
    <div
      id={id}
      role="option"
      tabIndex={-1}
      aria-selected={isSelected}
      className={cn(
        'absolute inset-x-0 flex items-center gap-1.5 rounded-[5px] pr-2',
        isSelected ? 'bg-(--ac-selected)' : 'hover:bg-(--ac-hover)',
      )}
      style={place}
    >
      {content}
    </div>
  );
}

export interface AddDeleteButtonsProps {
  readonly addLabel: string;
  readonly canDelete: boolean;
  readonly disabled: boolean;
  onAdd(): void;
  onDelete(): void;
}

/** Buttons below a list. */
export function AddDeleteButtons(props: AddDeleteButtonsProps) {
  const { addLabel, canDelete, disabled, onAdd, onDelete } = props;
  const addButton = useRef<HTMLButtonElement>(null);
  const deleteButton = useRef<HTMLButtonElement>(null);
  useLayoutEffect(() => {
    // A focused button that becomes disabled would lose the focus.
    if (!canDelete && document.activeElement === deleteButton.current) addButton.current?.focus();
  }, [canDelete]);
  return (
    <div className="flex shrink-0 gap-2 pt-2">
      <DialogButton ref={addButton} className="min-w-0 flex-1 gap-1 px-2" disabled={disabled} onClick={onAdd}>
        <PlusIcon />
        {addLabel}
      </DialogButton>
      <DialogButton
        ref={deleteButton}
        className="min-w-0 flex-1 px-2"
        disabled={disabled || !canDelete}
        onClick={onDelete}
      >
        Delete
      </DialogButton>
    </div>
  );
}

export interface ListAndPaneProps {
  /** Must set the height. */
  readonly className: string;
  readonly listWidth: number;
  readonly list: ReactNode;
  /** Details of the selected entry. */
  readonly children: ReactNode;
}

export function ListAndPane({ className, listWidth, list, children }: ListAndPaneProps) {
  return (
    <div className={cn('m-3 flex gap-3', className)}>
      <div className="flex shrink-0 flex-col" style={{ width: listWidth }}>
        {list}
      </div>
      <div className="min-w-0 flex-1 overflow-y-auto">{children}</div>
    </div>
  );
}
