import { Search, X } from 'lucide-react';
import type { KeyboardEvent, Ref } from 'react';
import { GlassInput } from './Field';

export interface SearchFieldProps {
  readonly value: string;
  readonly placeholder: string;
  /** Accessible name. The placeholder by default. */
  readonly label?: string;
  readonly ref?: Ref<HTMLInputElement>;
  onChange(value: string): void;
}

export function SearchField({ value, placeholder, label = placeholder, ref, onChange }: SearchFieldProps) {
  const pressed = (event: KeyboardEvent) => {
    // Another listener has already used the key to close the element around this field.
    if (event.key !== 'Escape' || event.defaultPrevented || value === '') return;
    event.stopPropagation();
    onChange('');
  };
  return (
    <div className="relative">
      <Search
        aria-hidden="true"
        className="pointer-events-none absolute top-1/2 left-2.5 size-3.5 -translate-y-1/2 text-ink-3"
      />
      <GlassInput
        ref={ref}
        data-slot="search-field"
        aria-label={label}
        placeholder={placeholder}
        autoComplete="off"
        autoCorrect="off"
        spellCheck={false}
        className="px-8"
        value={value}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={pressed}
      />
      {value && (
        <button
          type="button"
          // Only for the mouse: the click leaves the focus in the field, where Escape does the same.
          tabIndex={-1}
          aria-label="Clear search"
          className="absolute top-1/2 right-1.5 grid size-5 -translate-y-1/2 place-items-center rounded-sm text-ink-3 hover:bg-hover hover:text-ink"
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => onChange('')}
        >
          <X className="size-3.5" />
        </button>
      )}
    </div>
  );
}
