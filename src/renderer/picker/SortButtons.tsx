import { ChevronDown, ChevronUp } from 'lucide-react';
import { useStore } from 'zustand';
import type { StoreApi } from 'zustand/vanilla';
import { cn } from '../kit/cn';
import { COLUMNS } from './FolderRow';
import type { FileDialog } from './fileDialog';
import type { SortKey } from './listing';

const LABELS: readonly (readonly [SortKey, string])[] = [
  ['name', 'Name'],
  ['size', 'Size'],
  ['date', 'Modified'],
];

export function SortButtons({ dialog }: { readonly dialog: StoreApi<FileDialog> }) {
  const { by, descending } = useStore(dialog, (state) => state.sorting);
  const Arrow = descending ? ChevronDown : ChevronUp;
  return (
    <div className={cn(COLUMNS, 'mx-2 shrink-0 py-1 pr-4.5')}>
      {LABELS.map(([key, label]) => (
        <button
          key={key}
          type="button"
          title={`Sort by ${label.toLowerCase()}`}
          aria-pressed={by === key}
          className={cn(
            'flex h-5 items-center gap-0.5 rounded-xs text-ink-3 text-xs hover:text-ink',
            key === 'size' && 'justify-end',
          )}
          onClick={() => dialog.getState().sortBy(key)}
        >
          {label}
          {by === key && <Arrow aria-hidden="true" className="size-3" />}
        </button>
      ))}
    </div>
  );
}
