import { Download, FileText, HardDrive, House, type LucideIcon, Monitor } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import type { StoreApi } from 'zustand/vanilla';
import type { Place } from '../../shared/pageWire';
import { cn } from '../kit/cn';
import { contentLanguage } from '../kit/text/contentLanguage';
import type { FileDialog } from './fileDialog';

const ICONS: Readonly<Record<Place['kind'], LucideIcon>> = {
  home: House,
  documents: FileText,
  desktop: Monitor,
  downloads: Download,
  computer: HardDrive,
};

export function Places({ dialog }: { readonly dialog: StoreApi<FileDialog> }) {
  const [places, setPlaces] = useState<readonly Place[]>([]);
  const path = useStore(dialog, (state) => state.folder?.path);

  useEffect(() => {
    let current = true;
    void dolvaShell.places().then(
      (found) => current && setPlaces(found),
      () => undefined,
    );
    return () => {
      current = false;
    };
  }, []);

  return (
    <nav aria-label="Places" className="w-40 shrink-0 overflow-y-auto border-line border-r p-2">
      {places.map((place) => {
        const Icon = ICONS[place.kind];
        const here = place.path === path;
        return (
          <button
            key={place.path}
            type="button"
            aria-current={here ? 'location' : undefined}
            title={place.path}
            className={cn(
              'focus-inset flex h-row w-full items-center gap-2 rounded-md px-2 text-ink-2 transition-colors hover:bg-hover hover:text-ink active:bg-pressed',
              here && 'bg-selected text-ink',
            )}
            onClick={() => void dialog.getState().open(place.path)}
          >
            <Icon aria-hidden="true" className="size-4 shrink-0 text-ink-3" strokeWidth={1.5} />
            <span {...contentLanguage} className="truncate">
              {place.name}
            </span>
          </button>
        );
      })}
    </nav>
  );
}
