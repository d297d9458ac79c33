import { X } from 'lucide-react';
import { cn } from '../../kit/cn';
import { GlassButton } from '../../kit/controls/GlassButton';
import { Hint } from '../../kit/controls/Tooltip';
import { FileIcon } from '../../kit/fileIcons/FileIcon';
import { contentLanguage } from '../../kit/text/contentLanguage';
import { formatRelativeTime, middleEllipsis } from '../../kit/text/text';
import type { RecentFolder } from '../folders/recents';
import { recentFolderLocation } from './recentLocation';

/** Height of a row in px, including the line below it. */
export const RECENT_ROW_HEIGHT = 53;

const LOCATION_CHARACTERS = 38;

export interface RecentView extends RecentFolder {
  readonly missing: boolean;
}

export interface RecentRowProps {
  readonly recent: RecentView;
  readonly homeDir: string;
  onOpen(): void;
  onRemove(): void;
  /** Called to locate a folder that was moved or renamed. */
  onLocate(): void;
}

export function RecentRow({ recent, homeDir, onOpen, onRemove, onLocate }: RecentRowProps) {
  const { path, name, lastOpenedAt, missing } = recent;
  return (
    <li className="group relative">
      <button
        type="button"
        title={path}
        className="focus-inset flex h-13 w-full items-center gap-3 pr-11 pl-4 text-left transition-colors hover:bg-hover active:bg-pressed"
        onClick={onOpen}
      >
        <FileIcon kind="folder" className={cn('size-6', missing && 'opacity-70')} />
        <span
          {...contentLanguage}
          className={cn('min-w-0 flex-1 truncate font-medium text-md', missing && 'text-ink-2')}
        >
          {name}
        </span>
        {missing ? (
          <span className="shrink-0 rounded-full bg-warning-soft px-2 text-warning text-xs">
            Folder not found
          </span>
        ) : (
          <span className="hidden shrink-0 text-ink-3 text-sm sm:inline">
            {middleEllipsis(recentFolderLocation(path, homeDir), LOCATION_CHARACTERS)}
          </span>
        )}
        <span className="w-17 shrink-0 text-right text-ink-3 text-sm tabular-nums">
          {!missing && formatRelativeTime(lastOpenedAt)}
        </span>
      </button>
      {missing && (
        <GlassButton
          size="xs"
          aria-label={`Locate ${name}`}
          className="absolute top-1/2 right-11 -translate-y-1/2"
          onClick={onLocate}
        >
          Locate…
        </GlassButton>
      )}
      <RecentRemoveButton name={name} onClick={onRemove} />
    </li>
  );
}

function RecentRemoveButton({ name, onClick }: { readonly name: string; onClick(): void }) {
  return (
    <Hint content="Remove from recent projects">
      <button
        type="button"
        aria-label={`Remove ${name} from recent projects`}
        className="absolute top-1/2 right-3 flex size-6 -translate-y-1/2 items-center justify-center rounded-md text-ink-3 opacity-0 transition-opacity hover:bg-hover hover:text-ink focus-visible:opacity-100 active:bg-pressed group-hover:opacity-100"
        onClick={onClick}
      >
        <X aria-hidden="true" className="size-3.5" />
      </button>
    </Hint>
  );
}
