import {
  Box,
  Clapperboard,
  Crop,
  Eye,
  Glasses,
  Lightbulb,
  type LucideIcon,
  ScanLine,
  SquareDashed,
  Sun,
  SunMoon,
} from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { cn } from '../../../kit/cn';
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../../../kit/menus/Menu';
import { nameWithKeys } from '../commands/availability';
import { VIEW_CONTROLS } from '../commands/viewControls';
import { useRevit, useRevitEditor, useRevitStore } from '../editorContext';
import type { RevitDocStore, RevitOpenView, RevitViewControls } from '../editorTypes';
import {
  activeRevitView,
  activeViewOverrides,
  isPlanKind,
  REVIT_3D_VIEW,
  revitViewControlsDefault,
  revitViewInfo,
  storyOf,
  storyPlanView,
} from '../store/readers';
import { useElevationSide } from './elevationSide';

const STYLES: Readonly<Record<RevitViewControls['visualStyle'], string>> = {
  wireframe: 'Wireframe',
  hidden_line: 'Hidden Line',
  shaded: 'Shaded',
};
const DETAIL_LEVELS: readonly RevitViewControls['detailLevel'][] = ['Coarse', 'Medium', 'Fine'];
const SIDES = ['north', 'south', 'east', 'west'] as const;

/** Display settings of the active view. They apply to this tab only. */
export function RevitViewControlBar() {
  const view = useRevit(activeRevitView);
  const hasPlan = useRevit(({ plan }) => plan !== null);
  if (!view || !hasPlan) return null;
  return (
    <div
      role="toolbar"
      aria-label="View controls"
      className="pointer-events-auto flex h-7 shrink-0 items-center gap-0.5 rounded-md bg-raised px-1 text-ink-2 text-xs shadow-sm"
    >
      {view.kind === '3d' && <ElevationSides />}
      <ViewKinds kind={view.kind} />
      <Rule />
      {view.kind === 'image' ? <PictureControls view={view} /> : <DrawingControls view={view} />}
    </div>
  );
}

const Rule = () => <span aria-hidden="true" className="mx-0.5 h-4 w-px shrink-0 bg-line-strong" />;

interface RevitViewToggleProps extends ComponentProps<'button'> {
  readonly icon?: LucideIcon;
  /** Accessible name, also used as the tooltip. */
  readonly title: string;
  readonly pressed?: boolean;
}

function RevitViewToggle({ icon: Icon, pressed, children, className, ...rest }: RevitViewToggleProps) {
  return (
    <button
      type="button"
      aria-label={rest.title}
      aria-pressed={pressed}
      className={cn(
        'flex h-6 min-w-6 shrink-0 items-center justify-center gap-1 whitespace-nowrap rounded-sm px-1',
        'not-disabled:hover:bg-hover not-disabled:hover:text-ink disabled:opacity-45 data-[state=open]:bg-pressed',
        pressed && 'bg-pressed text-ink',
        className,
      )}
      {...rest}
    >
      {Icon && <Icon aria-hidden="true" className="size-3.5" />}
      {children}
    </button>
  );
}

interface RevitViewMenuProps {
  readonly toggle: ReactNode;
  readonly children: ReactNode;
}

function RevitViewMenu({ toggle, children }: RevitViewMenuProps) {
  return (
    <DropdownMenu modal={false}>
      <DropdownMenuTrigger asChild>{toggle}</DropdownMenuTrigger>
      <DropdownMenuContent side="top" align="start">
        {children}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/** Buttons for the side of the model on which the Level tool picks elevations. */
function ElevationSides() {
  const { side, setSide } = useElevationSide();
  if (!side) return null;
  return (
    <>
      <fieldset aria-label="Elevation side" className="flex">
        {SIDES.map((sideView) => {
          const name = sideView[0]?.toUpperCase() ?? '';
          return (
            <RevitViewToggle
              key={sideView}
              title={`${name}${sideView.slice(1)} elevation`}
              pressed={sideView === side}
              onClick={() => setSide(sideView)}
            >
              {name}
            </RevitViewToggle>
          );
        })}
      </fieldset>
      <Rule />
    </>
  );
}

/** Activates the last opened floor plan, or opens the plan of the project's active level. */
function showPlan(store: RevitDocStore): void {
  const { openViews, activateView, openView, plan } = store.getState();
  const known = openViews.findLast(({ kind }) => kind === 'plan');
  const story = storyOf(plan, plan?.activeStory) ?? plan?.stories[0];
  if (known) activateView(known.id);
  else if (story) openView(storyPlanView(story.index, plan));
}

function ViewKinds({ kind }: Pick<RevitOpenView, 'kind'>) {
  const store = useRevitStore();
  return (
    <fieldset aria-label="2D or 3D" className="flex">
      <RevitViewToggle title="2D" pressed={isPlanKind(kind)} onClick={() => showPlan(store)}>
        2D
      </RevitViewToggle>
      <RevitViewToggle
        title="3D"
        pressed={kind === '3d'}
        onClick={() => store.getState().openView(REVIT_3D_VIEW)}
      >
        3D
      </RevitViewToggle>
    </fieldset>
  );
}

/** Controls for views drawn by Revit. Their settings are read-only. */
function PictureControls({ view }: { readonly view: RevitOpenView }) {
  const scale = useRevit(({ views }) => views.find(({ id }) => id === view.viewId)?.scale);
  const detailLevel = useRevit((state) => revitViewControlsDefault(state, view).detailLevel);
  return (
    <>
      <span title="View scale" className="px-1 tabular-nums">
        {scale ? `1 : ${scale}` : 'Sheet'}
      </span>
      <RevitViewToggle disabled title="Detail level, as the view has it in Revit">
        {detailLevel}
      </RevitViewToggle>
      <RevitViewToggle disabled title="Visual style: the image is what Revit exports of the view">
        Hidden Line
      </RevitViewToggle>
      <span className="@max-[640px]/pane:hidden truncate px-1 text-ink-3">
        Refresh and Open in Revit are in the view's toolbar
      </span>
    </>
  );
}

const LATER: readonly (readonly [title: string, icon: LucideIcon])[] = [
  ['Sun path', Sun],
  ['Shadows', SunMoon],
  ['Rendering dialog', Clapperboard],
  ['Crop view', Crop],
  ['Show crop region', SquareDashed],
];

function DrawingControls({ view }: { readonly view: RevitOpenView }) {
  const store = useRevitStore();
  const visualStyle = useRevit((state) => revitViewControlsDefault(state, view).visualStyle);
  const detailLevel = useRevit((state) => revitViewControlsDefault(state, view).detailLevel);
  const is3d = view.kind === '3d';
  const set = (controls: Partial<RevitViewControls>) => store.getState().setViewControls(view.id, controls);
  return (
    <>
      <Scale view={view} />
      <RevitViewMenu
        toggle={
          <RevitViewToggle
            icon={ScanLine}
            title={
              is3d
                ? 'Detail level: contours are drawn at Medium and Fine'
                : 'Detail level (the plan is drawn the same at every level)'
            }
          >
            <span className="@max-[400px]/pane:hidden">{detailLevel}</span>
          </RevitViewToggle>
        }
      >
        {DETAIL_LEVELS.map((level) => (
          <DropdownMenuCheckboxItem
            key={level}
            checked={level === detailLevel}
            onSelect={() => set({ detailLevel: level })}
          >
            {level}
          </DropdownMenuCheckboxItem>
        ))}
      </RevitViewMenu>
      <RevitViewMenu
        toggle={
          <RevitViewToggle
            icon={Box}
            title={
              is3d
                ? 'Visual style'
                : 'Visual style (a plan is drawn hidden-line; the choice applies to the 3D view)'
            }
          >
            <span className="@max-[400px]/pane:hidden">{STYLES[is3d ? visualStyle : 'hidden_line']}</span>
          </RevitViewToggle>
        }
      >
        <StyleItems is3d={is3d} />
      </RevitViewMenu>
      {LATER.map(([name, icon]) => (
        <RevitViewToggle
          key={name}
          disabled
          icon={icon}
          title={`${name} (coming soon)`}
          className="@max-[900px]/pane:hidden"
        />
      ))}
      <HideMenu />
      <RevealToggle />
    </>
  );
}

/**
 * Visual styles. Plans are always drawn with hidden lines, so a style chosen there applies to the 3D view.
 */
function StyleItems({ is3d }: { readonly is3d: boolean }) {
  const store = useRevitStore();
  const chosen = useRevit((state) => revitViewControlsDefault(state, REVIT_3D_VIEW).visualStyle);
  return (Object.keys(STYLES) as (keyof typeof STYLES)[]).map((style) => (
    <DropdownMenuCheckboxItem
      key={style}
      title={is3d ? undefined : 'Applies to the 3D view'}
      checked={style === chosen}
      onSelect={() => store.getState().setViewControls(REVIT_3D_VIEW.id, { visualStyle: style })}
    >
      {STYLES[style]}
    </DropdownMenuCheckboxItem>
  ));
}

function Scale({ view }: { readonly view: RevitOpenView }) {
  const isPlan = isPlanKind(view.kind);
  const scale = useRevit((state) => {
    if (isPlan) return revitViewInfo(state, view).scale;
    const records = state.views.filter(({ type }) => type === 'ThreeD');
    return (records.find(({ name }) => name === REVIT_3D_VIEW.title) ?? records[0])?.scale ?? 100;
  });
  const name = useRevit((state) => (isPlan ? (revitViewInfo(state, view).name ?? 'this view') : '{3D}'));
  const sheet = useRevit((state) => {
    const placed = isPlan ? revitViewInfo(state, view).sheet : null;
    return placed && `; placed on sheet ${placed.number}${placed.name ? ` - ${placed.name}` : ''}`;
  });
  return (
    <span
      title={`View scale of ${name}, as Revit has it${sheet ?? ''} (changing it: coming soon)`}
      className="whitespace-nowrap px-1 tabular-nums"
    >
      1 : {scale}
    </span>
  );
}

function HideMenu() {
  const editor = useRevitEditor();
  const hasSelection = useRevit(({ selected }) => selected.length > 0);
  const { hidden, isolated } = useRevit(activeViewOverrides);
  const isActive = hidden.length > 0 || isolated !== null;
  const reset = VIEW_CONTROLS.find(({ id }) => id === 'vcb.reset');
  const ofSelection = VIEW_CONTROLS.filter(({ needsSelection }) => needsSelection);
  return (
    <RevitViewMenu
      toggle={
        <RevitViewToggle icon={Glasses} pressed={isActive} title="Temporary Hide/Isolate (this tab only)" />
      }
    >
      {ofSelection.map(({ id, label, keys, run }) => (
        <DropdownMenuItem key={id} disabled={!hasSelection} onSelect={() => run(editor)}>
          {nameWithKeys(label, keys)}
          {!hasSelection && <span className="ml-auto pl-4 text-xs">Select elements first</span>}
        </DropdownMenuItem>
      ))}
      <DropdownMenuSeparator />
      {reset && (
        <DropdownMenuItem disabled={!isActive} onSelect={() => reset.run(editor)}>
          {nameWithKeys(reset.label, reset.keys)}
        </DropdownMenuItem>
      )}
    </RevitViewMenu>
  );
}

function RevealToggle() {
  const { edits } = useRevitEditor();
  const { reveal } = useRevit(activeViewOverrides);
  return (
    <RevitViewToggle
      icon={reveal ? Lightbulb : Eye}
      pressed={reveal}
      title={
        reveal
          ? 'Reveal Hidden Elements: on (RH). Hidden elements are tinted magenta'
          : 'Reveal Hidden Elements (RH)'
      }
      onClick={() => edits.toggleReveal()}
    />
  );
}
