import { Search } from 'lucide-react';
import type { KeyboardEvent } from 'react';

export interface PanelSearchProps {
  readonly value: string;
  readonly placeholder?: string;
  onChange(text: string): void;
  onEnter?(): void;
}

export const PanelSearch = ({ value, placeholder = 'Search', onChange, onEnter }: PanelSearchProps) => (
  <div className="relative min-w-0 flex-1 p-1 [flex-basis:auto] [flex-grow:0]">
    <Search
      aria-hidden="true"
      className="-translate-y-1/2 pointer-events-none absolute top-1/2 left-2.5 size-3 text-ink-3"
    />
    <input
      type="search"
      aria-label={placeholder}
      placeholder={placeholder}
      spellCheck={false}
      className="field h-5.5 w-full rounded-sm pr-1 pl-5.5 text-sm"
      value={value}
      onChange={({ target }) => onChange(target.value)}
      onKeyDown={({ key, nativeEvent }: KeyboardEvent) => {
        if (key === 'Enter' && !nativeEvent.isComposing) onEnter?.();
      }}
    />
  </div>
);
