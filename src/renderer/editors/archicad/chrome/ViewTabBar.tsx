import { type ReactNode, useEffect, useRef } from 'react';
import { cn } from '../../../kit/cn';
import { scrollSideways } from '../../../kit/scrollSideways';
import { type CommandId, commandOf } from '../commands/table';
import { useArchicad, useArchicadSelector } from '../editorContext';
import type { EditorView } from '../editorTypes';
import { activeView, viewTabTitle } from '../store/readers';
import { CommandButton } from './CommandButton';
import { ChevronDownIcon, CloseIcon } from './icons/controls';
import type { EditorIcon } from './icons/drawIcon';
import {
  DetailIcon,
  Document3dIcon,
  ElevationIcon,
  FloorPlanIcon,
  InteriorElevationIcon,
  LayoutIcon,
  NavigatorIcon,
  SectionIcon,
  View3dIcon,
  WindowsOverviewIcon,
  WorksheetIcon,
} from './icons/views';

const DATABASE_ICONS: Readonly<Record<string, EditorIcon>> = {
  Section: SectionIcon,
  Elevation: ElevationIcon,
  InteriorElevation: InteriorElevationIcon,
  Detail: DetailIcon,
  DetailDrawing: DetailIcon,
  DocumentFrom3D: Document3dIcon,
  Layout: LayoutIcon,
  MasterLayout: LayoutIcon,
  Drawing: LayoutIcon,
};

function iconOfView(view: EditorView): EditorIcon {
  if (view.kind === 'database') return DATABASE_ICONS[view.dbKind] ?? WorksheetIcon;
  return view.kind === '3d' ? View3dIcon : FloorPlanIcon;
}

/** Tabs of the open views. */
export function ViewTabBar() {
  const views = useArchicadSelector((state) => state.openViews);
  const active = useArchicadSelector(activeView);
  const plan = useArchicadSelector((state) => state.plan);
  const row = '@container flex h-[22px] shrink-0 border-(--ac-edge) border-b bg-(--ac-tab) text-(--ac-icon)';
  // Takes its space before there are views, so that the drawing doesn't move.
  if (!plan) return <div className={row} />;
  return (
    <div className={row}>
      <RowButton id="window.overview" className="w-8 border-r">
        <WindowsOverviewIcon />
      </RowButton>
      <div
        role="tablist"
        aria-label="Views"
        className="flex min-w-0 flex-1 overflow-x-auto [scrollbar-width:none]"
        onWheel={scrollSideways}
      >
        {views.map((view, at) => (
          <ViewTab
            key={view.id}
            view={view}
            title={viewTabTitle(view, plan).replace(/ \((Independent|Drawing|Auto-rebuild Model)\)$/, '')}
            isActive={view === active}
            isFirst={at === 0}
            endsBeforeActive={views[at + 1] !== undefined && views[at + 1] === active}
            canClose={views.length > 1}
          />
        ))}
      </div>
      <RowButton id="nav.popup" className="w-[49px] gap-1 border-l">
        <NavigatorIcon />
        <ChevronDownIcon />
      </RowButton>
    </div>
  );
}

interface RowButtonProps {
  /** Id of the button's command. */
  readonly id: CommandId;
  readonly className: string;
  readonly children: ReactNode;
}

function RowButton({ id, className, children }: RowButtonProps) {
  return (
    <CommandButton
      command={commandOf(id)}
      // Hidden if there is little space, because the tabs need it more.
      className={cn('@max-[420px]:hidden border-(--ac-edge) disabled:*:opacity-45', className)}
    >
      {children}
    </CommandButton>
  );
}

interface ViewTabProps {
  readonly view: EditorView;
  readonly title: string;
  readonly isActive: boolean;
  readonly isFirst: boolean;
  readonly endsBeforeActive: boolean;
  readonly canClose: boolean;
}

function ViewTab({ view, title, isActive, isFirst, endsBeforeActive, canClose }: ViewTabProps) {
  const { store } = useArchicad();
  const { activateView, closeView } = store.getState();
  const Icon = iconOfView(view);
  const tab = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (isActive) tab.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [isActive]);
  return (
    <div
      ref={tab}
      className={cn(
        'group relative flex min-w-[103px] flex-1 border-(--ac-edge)',
        isActive ? 'bg-(--ac-tab-active) text-(--ac-text)' : 'text-(--ac-text-2) hover:bg-(--ac-tab-hover)',
        !isActive && isFirst && 'border-l',
        !isActive && !endsBeforeActive && 'border-r',
      )}
    >
      <button
        type="button"
        role="tab"
        aria-selected={isActive}
        aria-label={title}
        title={title}
        className="focus-inset flex min-w-0 flex-1 items-center justify-center gap-1 pr-1.5 pl-5 text-xs"
        onClick={() => activateView(view.id)}
        onAuxClick={({ button }) => button === 1 && closeView(view.id)}
      >
        <Icon width={19} height={17} className="shrink-0" />
        <span className="truncate">[{title}]</span>
      </button>
      {canClose && (
        <button
          type="button"
          aria-label={`Close ${title}`}
          className="absolute top-[4px] left-1 flex size-3 items-center justify-center rounded-xs text-(--ac-text-2) opacity-0 hover:bg-(--ac-pressed) focus-visible:opacity-100 group-hover:opacity-100"
          onClick={() => closeView(view.id)}
        >
          <CloseIcon size={9} />
        </button>
      )}
    </div>
  );
}
