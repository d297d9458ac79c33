import type { RefObject } from 'react';
import { useStore } from 'zustand';
import { cn } from '../../../kit/cn';
import { SearchField } from '../../../kit/controls/SearchField';
import { AppInfoStore } from '../../info/AppInfoStore';
import { findSections } from './section';
import { SETTINGS_SECTIONS } from './sections';

export interface SectionListProps {
  readonly searchRef: RefObject<HTMLInputElement | null>;
  readonly search: string;
  onSearch(search: string): void;
  readonly active: string;
  onActivate(id: string): void;
}

/** Left column of the settings dialog. A search filters this list but doesn't change the visible section. */
export function SectionList({ searchRef, search, onSearch, active, onActivate }: SectionListProps) {
  const version = useStore(AppInfoStore, (state) => state.info?.app_version);
  const groups = findSections(SETTINGS_SECTIONS, search);
  return (
    <nav
      aria-label="Settings sections"
      className="flex w-[248px] shrink-0 flex-col border-line border-r bg-surface p-3"
    >
      <div className="mb-3">
        <SearchField
          ref={searchRef}
          label="Search settings"
          placeholder="Search"
          value={search}
          onChange={onSearch}
        />
      </div>
      <div className="min-h-0 flex-1 overflow-y-auto">
        {groups.map((group) => (
          <div
            key={group[0]?.group}
            className="flex flex-col gap-0.5 border-line not-first:mt-2 not-first:border-t not-first:pt-2"
          >
            {group.map(({ id, label, icon: Icon }) => (
              <button
                key={id}
                type="button"
                aria-current={id === active ? 'page' : undefined}
                className={cn(
                  'focus-inset flex h-8 items-center gap-2.5 rounded-md px-2.5 text-ink-2 transition-colors hover:bg-hover hover:text-ink active:bg-pressed',
                  id === active && 'bg-selected font-medium text-ink hover:bg-selected',
                )}
                onClick={() => onActivate(id)}
              >
                <Icon className="size-4 shrink-0" />
                {label}
              </button>
            ))}
          </div>
        ))}
        {groups.length === 0 && <p className="px-2.5 py-1.5 text-ink-3">No settings found</p>}
      </div>
      {version && <p className="selectable px-2.5 pt-3 text-ink-3 text-xs tabular-nums">Dolva {version}</p>}
    </nav>
  );
}
