import { Box, Image as ImageIcon, type LucideIcon, Map as MapIcon, X } from 'lucide-react';
import { cn } from '../../../kit/cn';
import { Strip } from '../../kit/Strip';
import { useKeptInView } from '../../kit/useKeptInView';
import { useRevit, useRevitStore } from '../editorContext';
import type { RevitOpenView } from '../editorTypes';
import { activeRevitView } from '../store/readers';

const ICONS: Readonly<Record<RevitOpenView['kind'], LucideIcon>> = {
  plan: MapIcon,
  ceiling: MapIcon,
  '3d': Box,
  image: ImageIcon,
};

const VIEW_TYPES: Readonly<Record<string, string>> = {
  FloorPlan: 'Floor Plan',
  CeilingPlan: 'Ceiling Plan',
  AreaPlan: 'Area Plan',
  EngineeringPlan: 'Structural Plan',
  ThreeD: '3D View',
  Section: 'Section',
  Elevation: 'Elevation',
  Detail: 'Detail View',
  DraftingView: 'Drafting View',
  Rendering: 'Rendering',
  Legend: 'Legend',
  DrawingSheet: 'Sheet',
  Walkthrough: 'Walkthrough',
};

function revitViewTitle({ kind, title, viewType }: RevitOpenView): string {
  const label = {
    '3d': '3D View',
    ceiling: 'Ceiling Plan',
    plan: 'Floor Plan',
    image: viewType ? (VIEW_TYPES[viewType] ?? viewType) : 'View',
  }[kind];
  return `${label}: ${title}`;
}

/** Tabs for the open views. */
export function RevitViewTabs() {
  const store = useRevitStore();
  const views = useRevit((state) => state.openViews);
  const active = useRevit(activeRevitView);
  const project = useRevit(({ plan }) => plan?.projectName);
  return (
    <Strip role="tablist" aria-label="Views" className="h-7 items-stretch">
      {views.map((view) => {
        const title = revitViewTitle(view);
        return (
          <ViewTab
            key={view.id}
            icon={ICONS[view.kind]}
            title={title}
            hint={project ? `${project} - ${title}` : title}
            isActive={view === active}
            canClose={views.length > 1}
            onActivate={() => store.getState().activateView(view.id)}
            onClose={() => store.getState().closeView(view.id)}
          />
        );
      })}
    </Strip>
  );
}

interface ViewTabProps {
  readonly icon: LucideIcon;
  readonly title: string;
  readonly hint: string;
  readonly isActive: boolean;
  readonly canClose: boolean;
  onActivate(): void;
  onClose(): void;
}

function ViewTab({ icon: Icon, title, hint, isActive, canClose, onActivate, onClose }: ViewTabProps) {
  const tab = useKeptInView<HTMLDivElement>(isActive);
  return (
    <div
      ref={tab}
      className={cn(
        'group relative flex max-w-[220px] shrink-0 border-line border-r text-sm',
        isActive ? 'bg-canvas text-ink' : 'text-ink-2 hover:bg-hover',
      )}
    >
      <button
        type="button"
        role="tab"
        aria-selected={isActive}
        title={hint}
        className={cn('focus-inset flex min-w-0 items-center gap-1.5 pl-2.5', canClose ? 'pr-7' : 'pr-2.5')}
        onClick={onActivate}
        onAuxClick={({ button }) => button === 1 && onClose()}
      >
        <Icon aria-hidden="true" className="size-3.5 shrink-0 text-ink-3" />
        <span className="truncate">{title}</span>
      </button>
      {canClose && (
        <button
          type="button"
          aria-label={`Close ${title}`}
          className={cn(
            'absolute top-1.5 right-1.5 flex size-4 items-center justify-center rounded-xs text-ink-3 hover:bg-pressed hover:text-ink',
            !isActive && 'opacity-0 focus-visible:opacity-100 group-hover:opacity-100',
          )}
          onClick={onClose}
        >
          <X aria-hidden="true" className="size-3" />
        </button>
      )}
    </div>
  );
}
