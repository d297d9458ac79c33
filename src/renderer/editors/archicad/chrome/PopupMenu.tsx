import {
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react';
import { createPortal } from 'react-dom';
import { cn } from '../../../kit/cn';
import { CheckIcon } from './icons/controls';
import { menuLook } from './menuLook';

const POPUP_MARGIN_PX = 8;

export type PopupMenuItem =
  | 'separator'
  | {
      readonly id: string;
      readonly label: string;
      readonly icon?: ReactNode;
      /** Display text, such as "⌘C". */
      readonly shortcut?: string;
      readonly checked?: boolean;
      readonly disabled?: boolean;
      readonly title?: string;
    };

export interface PopupMenuProps {
  readonly x: number;
  readonly y: number;
  readonly items: readonly PopupMenuItem[];
  /** Called after the menu has closed. */
  onChoose(id: string): void;
  onClose(): void;
  /** Positions the menu relative to the window instead of its parent. */
  readonly fixed?: boolean;
  /** Whether `x` is the position of the right edge. */
  readonly alignRight?: boolean;
  readonly 'aria-label'?: string;
}

/**
 * Menu at a given point. Its toggle button needs `data-menu-toggle` and `aria-expanded`, so that pressing it
 * doesn't count as a click outside. Other menus do close.
 */
export function PopupMenu({
  x,
  y,
  items,
  onChoose,
  onClose,
  fixed = false,
  alignRight = false,
  'aria-label': label = 'Element menu',
}: PopupMenuProps) {
  const menu = useRef<HTMLDivElement>(null);
  const close = useEffectEvent(onClose);

  // biome-ignore lint/correctness/useExhaustiveDependencies: other items change the size of the menu.
  useLayoutEffect(() => {
    if (menu.current) place(menu.current, x, y, alignRight);
  }, [x, y, items, alignRight]);

  useEffect(() => {
    const box = menu.current;
    const focusedBefore = document.activeElement;
    box?.focus({ preventScroll: true });
    const onPointerDown = ({ target }: PointerEvent) => {
      if (!(target instanceof Element)) return;
      if (!box?.contains(target) && !target.closest('[data-menu-toggle][aria-expanded=true]')) close();
    };
    const onKeyDown = (event: globalThis.KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      event.preventDefault();
      event.stopImmediatePropagation();
      close();
    };
    window.addEventListener('pointerdown', onPointerDown, true);
    window.addEventListener('keydown', onKeyDown, true);
    return () => {
      window.removeEventListener('pointerdown', onPointerDown, true);
      window.removeEventListener('keydown', onKeyDown, true);
      // Restores the focus only if the user has not moved it elsewhere meanwhile.
      const isFree = document.activeElement === document.body || box?.contains(document.activeElement);
      if (isFree && focusedBefore instanceof HTMLElement) focusedBefore.focus({ preventScroll: true });
    };
  }, []);

  const hasChecks = items.some((item) => item !== 'separator' && item.checked);
  const hasIcons = items.some((item) => item !== 'separator' && item.icon);
  const drawn = (
    <div
      ref={menu}
      role="menu"
      aria-label={label}
      tabIndex={-1}
      className={cn(
        menuLook.surface,
        'flex max-h-[calc(100dvh-16px)] w-max flex-col',
        fixed ? 'fixed z-140' : 'absolute z-40',
      )}
      onKeyDown={moveFocus}
      onContextMenu={(event) => event.preventDefault()}
    >
      {items.map((item, at) =>
        item === 'separator' ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: separators have no other key.
          <hr key={at} className={cn(menuLook.separator, 'border-0')} />
        ) : (
          <button
            key={item.id}
            type="button"
            role={hasChecks ? 'menuitemcheckbox' : 'menuitem'}
            {...(hasChecks && { 'aria-checked': item.checked === true })}
            tabIndex={-1}
            title={item.title}
            disabled={item.disabled}
            {...(item.disabled && { 'data-disabled': '' })}
            className={cn(menuLook.item, hasChecks && menuLook.checks)}
            onPointerMove={(event) => event.currentTarget.focus({ preventScroll: true })}
            onPointerLeave={() => menu.current?.focus({ preventScroll: true })}
            onClick={() => {
              onClose();
              onChoose(item.id);
            }}
          >
            {item.checked && <CheckIcon className={menuLook.check} />}
            {hasIcons && (
              <span className="flex size-[17px] shrink-0 items-center justify-center [&_svg]:max-h-full [&_svg]:max-w-full">
                {item.icon}
              </span>
            )}
            <span className="truncate">{item.label}</span>
            {item.shortcut && <span className={menuLook.shortcut}>{item.shortcut}</span>}
          </button>
        ),
      )}
    </div>
  );
  return fixed ? createPortal(drawn, document.body) : drawn;
}

/** Moves the menu to the requested point, or as close as the window allows. */
function place(menu: HTMLElement, x: number, y: number, alignRight: boolean): void {
  const left = alignRight ? x - menu.offsetWidth : x;
  menu.style.left = `${left}px`;
  menu.style.top = `${y}px`;
  const box = menu.getBoundingClientRect();
  menu.style.left = `${left + shiftInto(box.left, box.right, window.innerWidth)}px`;
  menu.style.top = `${y + shiftInto(box.top, box.bottom, window.innerHeight)}px`;
}

function shiftInto(start: number, end: number, room: number): number {
  return Math.max(POPUP_MARGIN_PX - start, Math.min(0, room - POPUP_MARGIN_PX - end));
}

function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const entries = [...event.currentTarget.querySelectorAll<HTMLElement>('button:enabled')];
  const at = entries.findIndex((entry) => entry.matches(':focus'));
  const next = {
    ArrowDown: entries[(at + 1) % entries.length],
    ArrowUp: entries.at(at < 0 ? -1 : at - 1),
    Home: entries[0],
    End: entries.at(-1),
  }[event.key];
  if (!next) return;
  event.preventDefault();
  next.focus();
}
