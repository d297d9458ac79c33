import { DropdownMenu } from 'radix-ui';
import { type ReactNode, useState } from 'react';
import { cn } from '../../../kit/cn';
import { CheckIcon } from './icons/controls';
import { menuLook } from './menuLook';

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
  const [focusedBefore] = useState(() => document.activeElement);
  const hasChecks = items.some((item) => item !== 'separator' && item.checked);
  const hasIcons = items.some((item) => item !== 'separator' && item.icon);
  return (
    <DropdownMenu.Root open modal={false} onOpenChange={onClose}>
      <DropdownMenu.Trigger asChild>
        <span className={fixed ? 'fixed' : 'absolute'} style={{ left: x, top: y }} />
      </DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content
          loop
          align={alignRight ? 'end' : 'start'}
          collisionPadding={8}
          collisionStrategy="shift"
          sticky="always"
          aria-label={label}
          aria-labelledby={undefined}
          className={cn(menuLook.surface, 'z-140 max-h-[calc(100dvh-16px)]')}
          onInteractOutside={(event) => {
            const { target } = event;
            if (target instanceof Element && target.closest('[data-menu-toggle][aria-expanded=true]')) {
              event.preventDefault();
            }
          }}
          onCloseAutoFocus={(event) => {
            event.preventDefault();
            // The user or the chosen command may have moved the focus elsewhere.
            const isFree = document.activeElement === document.body;
            if (isFree && focusedBefore instanceof HTMLElement) focusedBefore.focus({ preventScroll: true });
          }}
          onEscapeKeyDown={(event) => event.stopPropagation()}
          onContextMenu={(event) => event.preventDefault()}
        >
          {items.map((item, at) =>
            item === 'separator' ? (
              // biome-ignore lint/suspicious/noArrayIndexKey: separators have no other key.
              <DropdownMenu.Separator key={at} className={menuLook.separator} />
            ) : (
              <DropdownMenu.Item
                key={item.id}
                {...(hasChecks && { role: 'menuitemcheckbox', 'aria-checked': item.checked === true })}
                title={item.title}
                disabled={item.disabled}
                className={cn(menuLook.item, hasChecks && menuLook.checks)}
                onSelect={() => onChoose(item.id)}
              >
                {item.checked && <CheckIcon className={menuLook.check} />}
                {hasIcons && (
                  <span className="flex size-[17px] shrink-0 items-center justify-center [&_svg]:max-h-full [&_svg]:max-w-full">
                    {item.icon}
                  </span>
                )}
                <span className="truncate">{item.label}</span>
                {item.shortcut && <span className={menuLook.shortcut}>{item.shortcut}</span>}
              </DropdownMenu.Item>
            ),
          )}
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  );
}
