import { Check } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { ContextMenu } from '../../../../kit/menus/ContextMenu';
import type { MenuEntry } from '../../../../kit/menus/MenuEntries';

export type RhinoMenuItem =
  | '-'
  | {
      readonly label: string;
      readonly disabled?: boolean;
      readonly checked?: boolean;
      onClick(): void;
    };

export interface RhinoContextMenuProps {
  readonly at: { readonly x: number; readonly y: number };
  readonly items: readonly RhinoMenuItem[];
  onClose(): void;
}

function RhinoContextMenu({ at, items, onClose }: RhinoContextMenuProps) {
  const hasChecks = items.some((item) => item !== '-' && item.checked !== undefined);
  const entries = items.map((item): MenuEntry => {
    if (item === '-') return { kind: 'separator' };
    const { label, disabled = false, checked, onClick } = item;
    const icon = hasChecks && <Check aria-hidden="true" className={checked ? undefined : 'invisible'} />;
    return { kind: 'item', label, icon, disabled, onSelect: onClick };
  });
  return <ContextMenu x={at.x} y={at.y} entries={entries} onClose={onClose} />;
}

/** Manages the menu of a panel, which can have only one open at a time. */
export function useRhinoMenu(): readonly [
  menu: ReactNode,
  open: (at: RhinoContextMenuProps['at'], items: readonly RhinoMenuItem[]) => void,
] {
  const [shown, setShown] = useState<Omit<RhinoContextMenuProps, 'onClose'> | null>(null);
  return [
    shown && <RhinoContextMenu {...shown} onClose={() => setShown(null)} />,
    (at, items) => setShown({ at, items }),
  ];
}

/** Returns the position of a menu below a button. */
export function positionBelow(button: Element): RhinoContextMenuProps['at'] {
  const { left, bottom } = button.getBoundingClientRect();
  return { x: left, y: bottom + 2 };
}
