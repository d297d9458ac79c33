import { Glasses } from 'lucide-react';
import { cn } from '../../../kit/cn';
import { BusyRing } from '../../../kit/loading/BusyRing';
import { countLabel } from '../../../kit/text/text';
import { lengthText } from '../../../kit/text/typedNumber';
import { DrawingNote, DrawingWarnings } from '../../kit/DrawingNote';
import { hasMissingLevels, revitLevelText } from '../chrome/statusText';
import { runningRevitTool } from '../commands/table';
import { useRevit, useRevitEditor } from '../editorContext';
import {
  activeRevitView,
  activeViewOverrides,
  isPlanKind,
  revitPlanForView,
  storyOf,
  usesViewPlan,
} from '../store/readers';
import { RevitViewControlBar } from './RevitViewControlBar';
import { useShownScene } from './useShownScene';

/** Notes and controls at the edges of the active view. */
export function DrawingNotes() {
  const kind = useRevit((state) => activeRevitView(state)?.kind);
  const isDrawing = kind !== 'image';
  return (
    <div className="pointer-events-none absolute inset-0 flex flex-col justify-between gap-2 p-2.5 text-xs">
      {isDrawing && <HiddenFrame />}
      {/* The 3D view has notes of its own at the top right. */}
      <div className={cn('flex items-start gap-2', kind === '3d' && 'mt-8')}>
        <span className="flex min-w-0 flex-1">
          <ReadingNote />
        </span>
        {isDrawing && <ToolNotes />}
        <span className="flex flex-1 justify-end">{isDrawing && <HiddenBadge />}</span>
      </div>
      <div className="flex items-end justify-between gap-2">
        <RevitViewControlBar />
        {isPlanKind(kind) && <PlanFacts />}
      </div>
    </div>
  );
}

function ReadingNote() {
  const isRefreshing = useRevit((state) => state.refreshing);
  const levels = useRevit(revitLevelText);
  const isCutOff = useRevit(hasMissingLevels);
  const line = useRevit(({ progressLines }) => progressLines.at(-1));
  if (!isRefreshing && levels === null) return null;
  return (
    <DrawingNote
      title={
        isRefreshing
          ? 'Reading the whole model again from Revit'
          : isCutOff
            ? (levels ?? '')
            : 'The other levels are read after the active one, a page at a time, so Revit stays responsive.'
      }
    >
      {(isRefreshing || !isCutOff) && <BusyRing className="size-3" />}
      <span className="truncate">{isRefreshing ? (line ?? 'Refreshing from Revit…') : levels}</span>
    </DrawingNote>
  );
}

function ToolNotes() {
  const tool = useRevit((state) => (runningRevitTool(state)?.Dialog ? null : state.toolUi));
  const areaSelect = useRevit((state) => state.areaSelect);
  const ofPlan = useRevit(({ plan }) => plan?.warnings);
  const ofView = useRevit((state) => {
    const shown = state.viewPlans.get(state.activeViewId ?? '');
    return shown?.status === 'ready' ? shown.message : undefined;
  });
  const warnings = [...(ofView ? [ofView] : []), ...(ofPlan ?? [])];
  const boxHint =
    'Drag right to select elements inside the box, left to select everything touched · Shift adds · Esc cancels';
  return (
    <div className="flex min-w-0 max-w-[70%] @max-[620px]/pane:max-w-full flex-col items-center gap-1.5">
      {tool && (
        // Ignores the pointer, so that the user can draw below the note.
        <DrawingNote className="pointer-events-none max-w-full rounded-xl py-1 text-center">
          <span className="min-w-0">
            <span className="font-medium text-ink">{tool.label}</span> · {tool.hint}
          </span>
        </DrawingNote>
      )}
      {tool?.warning && (
        <DrawingNote className="pointer-events-none max-w-full rounded-xl py-1 text-center text-danger">
          {tool.warning}
        </DrawingNote>
      )}
      {areaSelect && !tool && <DrawingNote className="rounded-lg py-1 text-center">{boxHint}</DrawingNote>}
      <DrawingWarnings lines={warnings.join('\n')} />
    </div>
  );
}

/** Returns whether this tab hides elements of the view, or reveals hidden ones. */
function useHiding(): 'none' | 'hiding' | 'revealing' {
  return useRevit((state) => {
    const { hidden, isolated, reveal } = activeViewOverrides(state);
    if (reveal) return 'revealing';
    return hidden.length > 0 || isolated ? 'hiding' : 'none';
  });
}

function HiddenFrame() {
  return useHiding() === 'none' ? null : <div className="absolute inset-0 border-[#2fb3c9] border-[3px]" />;
}

function HiddenBadge() {
  const { store, edits } = useRevitEditor();
  const hiding = useHiding();
  if (hiding === 'none') return null;
  const isRevealing = hiding === 'revealing';
  const end = () => {
    const { hidden, isolated } = activeViewOverrides(store.getState());
    if (isRevealing && hidden.length === 0 && !isolated) edits.toggleReveal();
    else edits.resetOverrides();
  };
  return (
    <DrawingNote className="shrink-0 pr-1">
      <Glasses aria-hidden="true" className="size-3.5" />
      <span className="@max-[400px]/pane:hidden">
        {isRevealing ? 'Reveal Hidden Elements' : 'Temporary Hide/Isolate'}
      </span>
      <button
        type="button"
        title={
          isRevealing
            ? 'Turn Reveal Hidden Elements off and reset the temporary hide/isolate'
            : 'Reset Temporary Hide/Isolate (HR)'
        }
        className="h-5 rounded-full bg-hover px-2 text-ink hover:bg-pressed"
        onClick={end}
      >
        {isRevealing ? 'Close' : 'Reset'}
      </button>
    </DrawingNote>
  );
}

/** Shows the name, the number of elements, the cut height and the sheet of the active plan. */
function PlanFacts() {
  const view = useRevit(activeRevitView);
  const story = useRevit((state) => storyOf(revitPlanForView(state), view?.story));
  const scene = useShownScene();
  if (!view || !story || !scene) return null;
  const name = usesViewPlan(view) ? view.title : story.name;
  const facts = [
    view.kind === 'ceiling' ? `${name} (ceiling plan)` : name,
    countLabel(scene.whole.count, 'element'),
    `cut at +${lengthText(story.cutHeight ?? 1.2, 'm')}`,
    ...(story.viewSheet ? [`on sheet ${story.viewSheet.number}`] : []),
  ];
  return (
    <DrawingNote className="@max-[620px]/pane:hidden h-7">
      <span className="truncate">{facts.join(' · ')}</span>
    </DrawingNote>
  );
}
