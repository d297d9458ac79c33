import { ChevronDown, X } from 'lucide-react';
import { cn } from '../../../kit/cn';
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuTrigger,
} from '../../../kit/Menu';
import { useArchicad, useArchicadSelector } from '../editorContext';
import { activeView, planViewOf, viewTabTitle } from '../store/readers';

/** The views that are open, and the stories of the house to open others. */
export function ViewTabs() {
  const { store } = useArchicad();
  const views = useArchicadSelector((state) => state.openViews);
  const active = useArchicadSelector(activeView);
  const plan = useArchicadSelector((state) => state.plan);
  if (!plan) return null;
  const { activateView, closeView, openView } = store.getState();
  return (
    <div className="flex h-row shrink-0 items-stretch border-b bg-surface text-sm">
      <div role="tablist" aria-label="Views" className="flex min-w-0 overflow-x-auto [scrollbar-width:none]">
        {views.map((view) => (
          <div
            key={view.id}
            className={cn(
              'group flex shrink-0 items-center border-r pr-1 text-ink-2',
              view === active && 'bg-selected text-ink',
            )}
          >
            <button
              type="button"
              role="tab"
              aria-selected={view === active}
              className="focus-inset h-full pr-1 pl-3"
              onClick={() => activateView(view.id)}
            >
              {viewTabTitle(view, plan)}
            </button>
            <button
              type="button"
              aria-label={`Close ${viewTabTitle(view, plan)}`}
              disabled={views.length === 1}
              className="rounded-sm p-0.5 text-ink-3 opacity-0 hover:bg-hover focus-visible:opacity-100 disabled:hidden group-hover:opacity-100"
              onClick={() => closeView(view.id)}
            >
              <X aria-hidden="true" className="size-3" />
            </button>
          </div>
        ))}
      </div>
      <DropdownMenu>
        <DropdownMenuTrigger className="focus-inset flex shrink-0 items-center gap-1 px-3 text-ink-2 hover:bg-hover">
          Stories <ChevronDown aria-hidden="true" className="size-3" />
        </DropdownMenuTrigger>
        <DropdownMenuContent align="start" className="min-w-44">
          {plan.stories.toReversed().map((story) => (
            <DropdownMenuCheckboxItem
              key={story.index}
              checked={active?.kind === 'plan' && active.story === story.index}
              onSelect={() => openView(planViewOf(story))}
            >
              {story.index}. {story.name}
            </DropdownMenuCheckboxItem>
          ))}
        </DropdownMenuContent>
      </DropdownMenu>
    </div>
  );
}
