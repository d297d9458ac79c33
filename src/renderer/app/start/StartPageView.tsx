import { FolderOpen, FolderPlus } from 'lucide-react';
import { useState } from 'react';
import type { ProjectSummary } from '../../../shared/protocol/rest';
import { cn } from '../../kit/cn';
import { chordText } from '../../kit/commands/command';
import { DolvaMark } from '../../kit/logo/logo';
import { ElsewhereProjects } from './ElsewhereProjects';
import { RECENT_ROW_HEIGHT, RecentRow, type RecentView } from './RecentRow';
import { StartActionCard } from './StartActionCard';

/** Number of recent projects that are shown before the list is expanded. */
const RECENTS_SHOWN = 6;
/** Space in px below the last row. */
const END_SPACE = 64;

export interface StartPageViewProps {
  /** Whether the launch animation is running. It brings the finished logo, so the logo isn't drawn again. */
  readonly launching?: boolean;
  /** Whether the recent projects are still being loaded. */
  readonly loading?: boolean;
  readonly recents: readonly RecentView[];
  /** Projects that have no folder on this computer yet. */
  readonly elsewhere: readonly ProjectSummary[];
  readonly homeDir: string;
  onOpenProject(): void;
  onCreateProject(): void;
  onOpenRecent(path: string): void;
  onRemoveRecent(path: string): void;
  onLocateRecent(recent: RecentView): void;
  onChooseFolder(project: ProjectSummary): void;
}

export function StartPageView(props: StartPageViewProps) {
  const { launching = false, loading = false, recents, elsewhere, homeDir } = props;
  const { onOpenProject, onCreateProject, onOpenRecent, onRemoveRecent, onLocateRecent, onChooseFolder } =
    props;
  const [expanded, setExpanded] = useState(false);
  const rowsMore = expanded ? Math.max(0, recents.length - RECENTS_SHOWN) : 0;

  return (
    <div className="flex min-h-full flex-col items-center px-8 py-16">
      <div className="m-auto flex w-full max-w-165 flex-col gap-8">
        <div data-launch-mark="mark" className="flex items-center gap-3">
          <DolvaMark size={40} draw={!launching} loop />
          <h1 className="font-semibold text-3xl tracking-[-0.02em]">Dolva</h1>
        </div>
        <div data-launch-mark="greeting" className="grid gap-4 sm:grid-cols-2">
          <StartActionCard
            icon={FolderOpen}
            title="Open project"
            hint="Choose an existing folder"
            shortcut={chordText('Mod+O')}
            onClick={onOpenProject}
          />
          <StartActionCard
            icon={FolderPlus}
            title="Create new project"
            hint="Make a new folder on this computer"
            shortcut={chordText('Mod+N')}
            onClick={onCreateProject}
          />
        </div>
        <section data-launch-mark="composer" aria-label="Recent projects">
          <header className="mb-2 flex h-6 items-center justify-between">
            <h2 className="font-medium text-ink-2">
              Recent projects <span className="text-ink-3 tabular-nums">{recents.length}</span>
            </h2>
            {recents.length > RECENTS_SHOWN && (
              <button
                type="button"
                className="-mr-1.5 rounded-sm px-1.5 text-ink-3 text-sm hover:text-ink"
                onClick={() => setExpanded(!expanded)}
              >
                {expanded ? 'Show fewer' : `View all (${recents.length})`}
              </button>
            )}
          </header>
          {/* A negative margin excludes the additional rows from the centred column, so that the content above
              doesn't move. */}
          <div
            style={{
              paddingBottom: rowsMore && END_SPACE,
              marginBottom: rowsMore && -(rowsMore * RECENT_ROW_HEIGHT + END_SPACE),
            }}
          >
            {recents.length === 0 ? (
              <div
                className={cn(
                  'rounded-xl border border-line-strong border-dashed px-6 py-8 text-center',
                  // Invisible instead of absent, so that the content above doesn't move when the list has
                  // loaded.
                  loading && 'invisible',
                )}
              >
                <p className="font-medium text-ink-2">No recent projects yet</p>
                <p className="mt-0.5 text-ink-3">Projects you open or create show up here.</p>
              </div>
            ) : (
              <ul className="divide-y overflow-hidden rounded-xl border bg-surface">
                {recents.slice(0, RECENTS_SHOWN + rowsMore).map((recent) => (
                  <RecentRow
                    key={recent.path}
                    recent={recent}
                    homeDir={homeDir}
                    onOpen={() => onOpenRecent(recent.path)}
                    onRemove={() => onRemoveRecent(recent.path)}
                    onLocate={() => onLocateRecent(recent)}
                  />
                ))}
              </ul>
            )}
            {elsewhere.length > 0 && (
              // Without a height, because the list arrives late and must not move the content above.
              <div className="h-0">
                <ElsewhereProjects projects={elsewhere} onChooseFolder={onChooseFolder} />
              </div>
            )}
          </div>
        </section>
      </div>
    </div>
  );
}
