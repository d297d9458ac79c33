import type { ReactNode } from 'react';
import {
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
} from './Menu';

/** An entry of a menu, written as data so that several menus can show it. */
export type MenuEntry =
  | { readonly kind: 'separator' }
  | { readonly kind: 'heading'; readonly label: string }
  | {
      readonly kind: 'item';
      readonly label: string;
      readonly icon?: ReactNode;
      /** Text on the right, such as the keyboard shortcut. */
      readonly hint?: string;
      readonly danger?: boolean;
      readonly disabled?: boolean;
      onSelect(): void;
    }
  | {
      readonly kind: 'submenu';
      readonly label: string;
      readonly icon?: ReactNode;
      readonly entries: readonly MenuEntry[];
    };

/** Renders the entries of a `DropdownMenuContent` or a `ContextMenu`. */
export function MenuEntries({ entries }: { readonly entries: readonly MenuEntry[] }) {
  return entries.map((entry, at) => {
    const key = entry.kind === 'separator' ? `separator ${at}` : entry.label;
    switch (entry.kind) {
      case 'separator':
        return <DropdownMenuSeparator key={key} />;
      case 'heading':
        return (
          <DropdownMenuLabel key={key} className="uppercase tracking-wide">
            {entry.label}
          </DropdownMenuLabel>
        );
      case 'item':
        return (
          <DropdownMenuItem
            key={key}
            variant={entry.danger ? 'destructive' : 'default'}
            disabled={entry.disabled}
            onSelect={entry.onSelect}
          >
            {entry.icon}
            <span className="truncate">{entry.label}</span>
            {entry.hint && <span className="ml-auto pl-4 text-ink-3 text-xs">{entry.hint}</span>}
          </DropdownMenuItem>
        );
      case 'submenu':
        return (
          <DropdownMenuSub key={key}>
            <DropdownMenuSubTrigger>
              {entry.icon}
              <span className="truncate">{entry.label}</span>
            </DropdownMenuSubTrigger>
            <DropdownMenuSubContent
              className="max-h-(--radix-dropdown-menu-content-available-height) min-w-55 overflow-y-auto"
              sideOffset={2}
              alignOffset={-6}
            >
              <MenuEntries entries={entry.entries} />
            </DropdownMenuSubContent>
          </DropdownMenuSub>
        );
      default:
        return entry satisfies never;
    }
  });
}
