import { Check } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import { cn } from '../../../kit/cn';

export interface PickerOption {
  readonly id: string;
  readonly title: string;
  readonly hint?: string;
}

export interface OptionListProps {
  readonly label: string;
  readonly options: readonly PickerOption[];
  readonly selected: string | undefined;
  onSelect(id: string): void;
}

const NEIGHBOUR = { ArrowUp: 'previousElementSibling', ArrowDown: 'nextElementSibling' } as const;

/** A list with a single selected option. The arrow keys only move the focus. Enter or a click selects. */
export function OptionList({ label, options, selected, onSelect }: OptionListProps) {
  const pressed = (event: KeyboardEvent<HTMLElement>) => {
    if (event.key !== 'ArrowUp' && event.key !== 'ArrowDown') return;
    event.preventDefault();
    const next = event.currentTarget[NEIGHBOUR[event.key]];
    if (next instanceof HTMLElement) next.focus();
  };
  return (
    <div role="listbox" aria-label={label}>
      {options.map(({ id, title, hint }) => (
        <button
          key={id}
          type="button"
          role="option"
          aria-selected={id === selected}
          tabIndex={id === selected ? 0 : -1}
          className="focus-inset flex min-h-row w-full items-center gap-2 rounded-sm px-2 py-1 text-left hover:bg-hover"
          onKeyDown={pressed}
          onClick={() => onSelect(id)}
        >
          <span className="min-w-0 flex-1">
            <span className="block truncate">{title}</span>
            {hint && <span className="block text-ink-3 text-sm">{hint}</span>}
          </span>
          <Check aria-hidden="true" className={cn('size-4 shrink-0', id !== selected && 'invisible')} />
        </button>
      ))}
    </div>
  );
}
