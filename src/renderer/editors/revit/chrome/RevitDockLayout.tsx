import type { ReactNode } from 'react';
import { cn } from '../../../kit/cn';
import { ViewerFrame } from '../../../kit/toolbar';
import { useRevit, useRevitStore } from '../editorContext';
import { PALETTES } from '../palettes/table';
import { activeRevitView } from '../store/views';

export interface RevitDockLayoutProps {
  /** What concerns the tab; at the end of the ribbon. */
  readonly strip: ReactNode;
  readonly drawing: ReactNode;
}

/** The drawing with all that stands around it. */
export function RevitDockLayout({ strip, drawing }: RevitDockLayoutProps) {
  return (
    <ViewerFrame className="@container/editor">
      <div className="flex shrink-0 justify-end border-line border-b">{strip}</div>
      <div className="flex min-h-0 flex-1">
        {PALETTES.length > 0 && (
          <aside className="flex w-64 flex-col border-line border-r">
            {PALETTES.map(({ id, Component }) => (
              <Component key={id} />
            ))}
          </aside>
        )}
        <div className="flex min-w-0 flex-1 flex-col">
          <ViewTabs />
          {drawing}
        </div>
      </div>
    </ViewerFrame>
  );
}

function ViewTabs() {
  const store = useRevitStore();
  const views = useRevit((state) => state.openViews);
  const active = useRevit(activeRevitView);
  return (
    <div role="tablist" aria-label="Views" className="flex h-7 shrink-0 border-line border-b text-sm">
      {views.map((view) => (
        <button
          key={view.id}
          type="button"
          role="tab"
          aria-selected={view === active}
          className={cn('border-line border-r px-3 text-ink-2', view === active && 'bg-pressed text-ink')}
          onClick={() => store.getState().activateView(view.id)}
        >
          {view.title}
        </button>
      ))}
    </div>
  );
}
