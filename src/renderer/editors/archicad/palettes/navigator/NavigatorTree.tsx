import { type KeyboardEvent, type MouseEvent, useLayoutEffect, useRef } from 'react';
import { cn } from '../../../../kit/cn';
import { DisclosureIcon } from '../../chrome/icons/controls';
import type { NavigatorItem, NavigatorMapId } from '../../editorTypes';
import { navItemIcon } from './itemIcons';
import { navRowLabel, OPENABLE_ITEM_TYPES } from './navigatorItems';

export type OpenRows = ReadonlyMap<string, boolean>;

interface Row {
  readonly item: NavigatorItem;
  readonly depth: number;
  readonly isOpen: boolean;
}

export interface NavigatorTreeProps {
  readonly label: string;
  readonly map: NavigatorMapId;
  readonly root: NavigatorItem;
  /** Whether the tree shows search results. All rows are then expanded. */
  readonly isSearch: boolean;
  /** Rows that the user has expanded or collapsed, keyed by id. */
  readonly opened: OpenRows;
  readonly selected: string | null;
  /** Row of the active view. */
  readonly active: string | null;
  /** Row whose context menu is open. */
  readonly menuOf: string | null;
  /** Name of the master layout that the selected layout uses. */
  readonly masterLayout: string | null;
  onSelect(item: NavigatorItem): void;
  onOpen(item: NavigatorItem): void;
  onToggle(item: NavigatorItem, isOpen: boolean): void;
  onMenu(item: NavigatorItem, at: { readonly x: number; readonly y: number }): void;
  onDelete(item: NavigatorItem): void;
}

const ROW_INDENT = 14;

/** Tree of a map. The arrow keys move between its rows. */
export function NavigatorTree(props: NavigatorTreeProps) {
  const { label, map, root, isSearch, opened, selected, onSelect, onOpen, onToggle, onMenu } = props;
  const isOpenAt = ({ id, type }: NavigatorItem, depth: number) =>
    isSearch || (opened.get(id) ?? (depth < 2 && type !== 'LayoutItem'));
  const rowsOf = (item: NavigatorItem, depth: number): readonly Row[] => {
    const isOpen = item.children.length > 0 && isOpenAt(item, depth);
    const below = isOpen ? item.children.flatMap((child) => rowsOf(child, depth + 1)) : [];
    return [{ item, depth, isOpen }, ...below];
  };
  const tops = root.name === '' && root.uiId === '' ? root.children : [root];
  const rows = tops.flatMap((top) => rowsOf(top, 0));
  const focusable = rows.some(({ item }) => item.id === selected) ? selected : rows[0]?.item.id;

  const box = useRef<HTMLDivElement>(null);
  const hasFocus = useRef(false);
  // Without this, keys such as Delete would go to the drawing after Archicad's tree has replaced the local one.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the focused row is only removed with its tree.
  useLayoutEffect(() => {
    if (hasFocus.current && document.activeElement === document.body)
      box.current?.querySelector<HTMLElement>('[data-row][tabindex="0"]')?.focus();
  }, [root.id]);

  function onKeyDown(event: KeyboardEvent<HTMLElement>): void {
    const at = rows.findIndex(({ item }) => item.id === focusable);
    const row = rows[at];
    if (!row || event.ctrlKey || event.metaKey || event.altKey) return;
    const { item, depth, isOpen } = row;
    const focusRow = (next: Row | undefined) => {
      if (!next) return;
      onSelect(next.item);
      event.currentTarget.querySelector<HTMLElement>(`[data-row="${CSS.escape(next.item.id)}"]`)?.focus();
    };
    const toggle = () => item.children.length > 0 && !isSearch && onToggle(item, !isOpen);
    switch (event.key) {
      case 'ArrowDown':
        focusRow(rows[at + 1]);
        break;
      case 'ArrowUp':
        focusRow(rows[at - 1]);
        break;
      case 'Home':
        focusRow(rows[0]);
        break;
      case 'End':
        focusRow(rows.at(-1));
        break;
      case 'ArrowRight':
        if (isOpen) focusRow(rows[at + 1]);
        else toggle();
        break;
      case 'ArrowLeft':
        if (isOpen) toggle();
        else focusRow(rows.slice(0, at).findLast((above) => above.depth < depth));
        break;
      case 'Enter':
      case ' ':
        if (OPENABLE_ITEM_TYPES.has(item.type)) onOpen(item);
        else toggle();
        break;
      case 'Delete':
      case 'Backspace':
        // Handled here, so that these keys never delete elements selected in the drawing.
        props.onDelete(item);
        break;
      default:
        return;
    }
    event.preventDefault();
  }

  return (
    <div
      ref={box}
      role="tree"
      aria-label={label}
      className="py-0.5"
      onKeyDown={onKeyDown}
      onFocus={() => {
        hasFocus.current = true;
      }}
      onBlur={() => {
        hasFocus.current = false;
      }}
    >
      {rows.map(({ item, depth, isOpen }) => (
        <TreeRow
          key={item.id}
          {...{ item, depth, isOpen, map }}
          isRoot={item === root}
          isSelected={item.id === selected}
          isFocusable={item.id === focusable}
          isActive={item.id === props.active}
          hasMenu={item.id === props.menuOf}
          isMaster={item.type === 'MasterLayoutItem' && item.name === props.masterLayout}
          onSelect={() => onSelect(item)}
          onOpen={() => {
            if (OPENABLE_ITEM_TYPES.has(item.type)) onOpen(item);
            else if (item.children.length > 0 && !isSearch) onToggle(item, !isOpen);
          }}
          onToggle={() => !isSearch && onToggle(item, !isOpen)}
          onMenu={(event) => {
            event.preventDefault();
            // The context menu key reports no pointer position, so the menu opens below the row.
            const { left, bottom } = event.currentTarget.getBoundingClientRect();
            onMenu(
              item,
              event.clientX > 0 ? { x: event.clientX, y: event.clientY } : { x: left + 24, y: bottom },
            );
          }}
        />
      ))}
    </div>
  );
}

interface TreeRowProps extends Row {
  readonly map: NavigatorMapId;
  readonly isRoot: boolean;
  readonly isSelected: boolean;
  readonly isFocusable: boolean;
  readonly isActive: boolean;
  readonly hasMenu: boolean;
  readonly isMaster: boolean;
  onSelect(): void;
  onOpen(): void;
  onToggle(): void;
  onMenu(event: MouseEvent<HTMLElement>): void;
}

function TreeRow(props: TreeRowProps) {
  const { item, depth, isOpen, map, isRoot, isSelected, hasMenu } = props;
  const Icon = navItemIcon(item, map, isRoot);
  const label = navRowLabel(item, map);
  const hasChildren = item.children.length > 0;
  return (
    <div
      role="treeitem"
      data-row={item.id}
      tabIndex={props.isFocusable ? 0 : -1}
      aria-level={depth + 1}
      aria-selected={isSelected}
      {...(hasChildren && { 'aria-expanded': isOpen })}
      title={OPENABLE_ITEM_TYPES.has(item.type) ? 'Double-click to open' : undefined}
      className={cn(
        'focus-inset flex h-6 cursor-default select-none items-center gap-1 pr-2 text-(--ac-icon)',
        hasMenu ? 'bg-(--ac-accent) text-white' : isSelected ? 'bg-(--ac-selected)' : 'hover:bg-(--ac-hover)',
      )}
      style={{ paddingLeft: 5 + ROW_INDENT * depth }}
      onClick={props.onSelect}
      onDoubleClick={props.onOpen}
      onContextMenu={props.onMenu}
      onKeyDown={undefined}
    >
      <button
        type="button"
        tabIndex={-1}
        aria-hidden="true"
        className={cn('flex size-3.5 shrink-0 items-center justify-center', !hasChildren && 'invisible')}
        onClick={(event) => {
          event.stopPropagation();
          props.onToggle();
        }}
        onDoubleClick={(event) => event.stopPropagation()}
      >
        <DisclosureIcon className={cn('transition-transform', isOpen && 'rotate-90')} />
      </button>
      <span
        className={cn('relative flex shrink-0', map === 'PublicViewMap' && !hasMenu && 'text-(--ac-blue)')}
      >
        <Icon size={17} />
        {props.isMaster && (
          <span className="absolute right-0 bottom-0 size-1.5 rounded-full bg-(--ac-accent)" />
        )}
      </span>
      <span
        title={label}
        className={cn(
          'truncate',
          hasMenu ? 'text-white' : 'text-(--ac-text)',
          props.isActive && 'font-semibold',
        )}
      >
        {label}
      </span>
    </div>
  );
}
