import { DropdownMenu } from 'radix-ui';
import { type ReactNode, useState } from 'react';
import { cn } from '../../../kit/cn';
import { menuLook } from './menuLook';

export interface PopupMenuProps {
  readonly x: number;
  readonly y: number;
  /** Positions the menu relative to the window instead of its parent. */
  readonly fixed?: boolean;
  readonly 'aria-label': string;
  onClose(): void;
  /** Items, such as a `MenuEntryList`. */
  readonly children: ReactNode;
}

/** Context menu at a given point. */
export function PopupMenu({ x, y, fixed = false, onClose, children, ...rest }: PopupMenuProps) {
  const [focusedBefore] = useState(() => document.activeElement);
  return (
    <DropdownMenu.Root open modal={false} onOpenChange={onClose}>
      <DropdownMenu.Trigger asChild>
        <span className={fixed ? 'fixed' : 'absolute'} style={{ left: x, top: y }} />
      </DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content
          {...rest}
          loop
          align="start"
          collisionPadding={8}
          collisionStrategy="shift"
          sticky="always"
          aria-labelledby={undefined}
          className={cn(menuLook.surface, 'max-h-[calc(100dvh-16px)]')}
          onCloseAutoFocus={(event) => {
            event.preventDefault();
            // The user or the chosen command may have moved the focus elsewhere.
            const isFree = document.activeElement === document.body;
            if (isFree && focusedBefore instanceof HTMLElement) focusedBefore.focus({ preventScroll: true });
          }}
          onEscapeKeyDown={(event) => event.stopPropagation()}
          onContextMenu={(event) => event.preventDefault()}
        >
          {children}
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  );
}
