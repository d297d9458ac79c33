import { Plus, X } from 'lucide-react';
import { GlassButton } from '../../kit/controls/GlassButton';
import type { ElementDescriptor } from '../preparedModel';

export interface SelectionTrayProps {
  readonly elements: readonly ElementDescriptor[];
  readonly onRemove: (id: string) => void;
  readonly onClear: () => void;
  readonly onAdd: () => void;
}

/** Lists the selected elements and lets the user add them to a request. */
export function SelectionTray({ elements, onRemove, onClear, onAdd }: SelectionTrayProps) {
  if (elements.length === 0) return null;
  return (
    <section
      aria-label="Selection"
      className="glass-panel absolute bottom-3 left-3 max-w-[min(40rem,calc(100%-1.5rem))] animate-fade-in text-sm shadow-md"
    >
      <div className="flex items-center gap-1.5 pl-2">
        <p className="min-w-0 flex-1 truncate">
          {elements.length === 1 ? '1 element selected' : `${elements.length} elements selected`}{' '}
          <span className="text-ink-3">· shift-click adds</span>
        </p>
        <GlassButton size="xs" variant="ghost" onClick={onClear}>
          Clear
        </GlassButton>
        <GlassButton size="xs" variant="primary" onClick={onAdd}>
          <Plus aria-hidden="true" /> Add to request
        </GlassButton>
      </div>
      <ul className="mt-1 flex max-h-20 flex-wrap gap-1 overflow-y-auto p-1">
        {elements.map((element) => (
          <Chip key={element.id} element={element} onRemove={() => onRemove(element.id)} />
        ))}
      </ul>
    </section>
  );
}

interface ChipProps {
  readonly element: ElementDescriptor;
  readonly onRemove: () => void;
}

function Chip({ element: { id, name, type, storey }, onRemove }: ChipProps) {
  const label = name || id;
  return (
    <li
      title={[type, storey].filter(Boolean).join(' · ')}
      className="flex h-6 min-w-0 items-center gap-1.5 rounded-md bg-hover pl-2"
    >
      <span className="max-w-48 truncate">{label}</span>
      {type && <span className="max-w-32 truncate text-ink-3">{type}</span>}
      <button
        type="button"
        aria-label={`Remove ${label}`}
        className="focus-inset flex size-6 shrink-0 items-center justify-center rounded-md text-ink-3 hover:bg-hover hover:text-ink"
        onClick={onRemove}
      >
        <X aria-hidden="true" className="size-3" />
      </button>
    </li>
  );
}
