import { Plus } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { cn } from '../../../kit/cn';
import { contentLanguage } from '../../../kit/text/contentLanguage';
import { RhinoIconButton, RhinoPanelToolbar } from '../sidebar/kit/frame';
import { NameInput, type NameInputProps } from '../sidebar/kit/NameInput';
import { type RhinoMenuItem, useRhinoMenu } from '../sidebar/kit/RhinoContextMenu';

export interface RhinoNamedRow {
  readonly key: string;
  readonly name: string;
  readonly note?: string;
  readonly swatch?: ReactNode;
  readonly bold?: boolean;
}

export interface RhinoNamedListProps {
  readonly rows: readonly RhinoNamedRow[];
  /** Called when a row is double-clicked. */
  onApply?(key: string): void;
  onRename?(key: string, name: string): void;
  menu?(key: string): readonly RhinoMenuItem[];
}

export function RhinoNamedList({ rows, onApply, onRename, menu }: RhinoNamedListProps) {
  const [highlighted, highlight] = useState<string | null>(null);
  const [renaming, rename] = useState<string | null>(null);
  const [openedMenu, openMenu] = useRhinoMenu();

  function itemsFor(key: string): readonly RhinoMenuItem[] {
    const items = menu?.(key) ?? [];
    return onRename ? [...items, '-', { label: 'Rename', onClick: () => rename(key) }] : items;
  }

  return (
    <ul className="min-h-0 flex-1 overflow-y-auto border-t">
      {rows.map(({ key, name, note, swatch, bold }) => (
        <li
          key={key}
          className={cn(
            'flex h-6 items-center gap-1.5 px-2 text-sm',
            highlighted === key ? 'bg-selected' : 'hover:bg-hover',
          )}
          onContextMenu={(event) => {
            event.preventDefault();
            highlight(key);
            const items = itemsFor(key);
            if (items.length > 0) openMenu({ x: event.clientX, y: event.clientY }, items);
          }}
        >
          {swatch}
          {renaming === key ? (
            <NameInput
              label="Name"
              name={name}
              onSubmit={(typed) => onRename?.(key, typed)}
              onDone={() => rename(null)}
            />
          ) : (
            <button
              type="button"
              className="focus-inset flex h-full min-w-0 flex-1 items-center gap-1.5 text-left"
              onClick={() => highlight(key)}
              onDoubleClick={() => onApply?.(key)}
              onKeyDown={(event) => {
                // Prevents the key from deleting the selected objects of the model.
                if (event.key === 'Delete' || event.key === 'Backspace') event.preventDefault();
              }}
            >
              <span {...contentLanguage} className={cn('min-w-0 flex-1 truncate', bold && 'font-bold')}>
                {name}
              </span>
              {note && <span className="shrink-0 text-ink-3 text-xs">{note}</span>}
            </button>
          )}
        </li>
      ))}
      {openedMenu}
    </ul>
  );
}

export interface AddByNameProps {
  /** Label of the button. */
  readonly title: string;
  readonly placeholder: string;
  readonly disabled?: boolean;
  /** Additional buttons. */
  readonly children?: ReactNode;
  readonly onSubmit: NameInputProps['onSubmit'];
}

/** A toolbar whose first button asks for a name. */
export function AddByName({ title, placeholder, disabled = false, children, onSubmit }: AddByNameProps) {
  const [isAdding, setAdding] = useState(false);
  return (
    <>
      <RhinoPanelToolbar>
        <RhinoIconButton title={title} disabled={disabled} onClick={() => setAdding(true)}>
          <Plus aria-hidden="true" />
        </RhinoIconButton>
        {children}
      </RhinoPanelToolbar>
      {isAdding && (
        <div className="p-1">
          <NameInput label={placeholder} onSubmit={onSubmit} onDone={() => setAdding(false)} />
        </div>
      )}
    </>
  );
}
