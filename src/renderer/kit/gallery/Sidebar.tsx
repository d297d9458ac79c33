import { Moon, Sun } from 'lucide-react';
import { cn } from '../cn';
import { SegmentedChoice } from '../controls/SegmentedChoice';
import { DolvaLogo } from '../logo/logo';
import type { GalleryFile } from './files';

export type GalleryTheme = 'light' | 'dark';

const THEMES = [
  { id: 'light', label: 'Light', icon: Sun },
  { id: 'dark', label: 'Dark', icon: Moon },
] as const;

export interface SidebarProps {
  readonly files: readonly GalleryFile[];
  readonly selected: string | undefined;
  readonly theme: GalleryTheme;
  onTheme(theme: GalleryTheme): void;
}

export function Sidebar({ files, selected, theme, onTheme }: SidebarProps) {
  return (
    <aside className="sticky top-0 flex h-dvh w-60 shrink-0 flex-col gap-4 border-line border-r bg-surface p-4">
      <DolvaLogo />
      <div>
        <SegmentedChoice label="Theme" options={THEMES} value={theme} onChange={onTheme} />
      </div>
      <nav aria-label="Files" className="-mx-2 min-h-0 flex-1 overflow-y-auto">
        {files.map(({ name }) => (
          <a
            key={name}
            href={`#${name}`}
            aria-current={name === selected ? 'page' : undefined}
            className={cn(
              'focus-inset flex h-row items-center rounded-md px-2 text-ink-2 hover:bg-hover hover:text-ink',
              name === selected && 'bg-selected text-ink',
            )}
          >
            <span className="truncate">{name}</span>
          </a>
        ))}
      </nav>
    </aside>
  );
}
