import { toast } from 'sonner';
import type { PreviewShape } from '../../../../plans/tools/previewShapes';
import type { RevitPlaceableType, RevitToolContext, RevitToolSpec } from '../../editorTypes';
import type { ValueSource } from './defaults';
import { holdDrawing } from './holdDrawing';
import { startRevitPlacement } from './startRevitPlacement';

interface TypeWords {
  readonly reading: string;
  readonly choose: string;
  readonly noneLoaded: string;
  /** Shown once, after the types have been loaded. */
  readonly noneLoadedToast?: string;
}

/** The placement of a tool that needs a type from Revit. */
export interface TypedPlacement<Drawn> {
  start(): void;
  /** Returns what the tool is waiting for, or null once it has a type. */
  missing(): string | null;
  /** Whether the user can draw: Revit has a type for the tool, or is still listing its types. */
  canDraw(): boolean;
  /**
   * Places what the user has drawn. While Revit is still listing the types, it shows the ghost and places the
   * element afterwards, even if the tool has ended by then.
   */
  place(drawn: Drawn, ghost: readonly PreviewShape[]): void;
}

/** `place` is called with the context as it was when the user drew the element. */
export function createTypedPlacement<Source extends ValueSource, Drawn>(
  context: RevitToolContext<Source>,
  spec: RevitToolSpec,
  { reading, choose, noneLoaded, noneLoadedToast = noneLoaded }: TypeWords,
  place: (drawn: Drawn, context: RevitToolContext<Source>) => void,
): TypedPlacement<Drawn> {
  let waitsFor = reading;
  /** Called with the type, or with null if there is none. */
  let waiting: readonly ((type: RevitPlaceableType | null) => void)[] = [];

  const missing = () => (context.placement()?.type && waitsFor !== noneLoaded ? null : waitsFor);

  function finishReading(now: string, type: RevitPlaceableType | null): void {
    waitsFor = now;
    for (const placeWith of waiting) placeWith(type);
    waiting = [];
  }

  function placeLater(drawn: Drawn, ghost: readonly PreviewShape[]): void {
    const placement = context.placement();
    const story = context.story();
    const view = context.targetView();
    if (!placement || !story) return;
    const release = holdDrawing(context.store, { story: story.index, ghost });
    const placeWith = (type: RevitPlaceableType | null) => {
      release();
      const then = { ...context, story: () => story, targetView: () => view };
      if (type) place(drawn, { ...then, placement: () => ({ ...placement, type }) });
    };
    waiting = [...waiting, placeWith];
  }

  return {
    start: () =>
      startRevitPlacement(context, spec, {
        onTypes(types, picked) {
          if (types.length === 0 && (context.placement() || waiting.length > 0)) {
            toast.message(noneLoadedToast);
          }
          finishReading(types.length > 0 ? choose : noneLoaded, picked);
        },
        onFailure() {
          if (!context.placement() && waiting.length > 0) {
            toast.error(`${spec.label}: nothing was placed, because Revit did not list its types`);
          }
          finishReading('Revit did not list the types: start the tool again to read them', null);
        },
      }),
    missing,
    canDraw: () => missing() === null || missing() === reading,
    place(drawn, ghost) {
      if (missing() === null) place(drawn, context);
      else if (missing() === reading) placeLater(drawn, ghost);
    },
  };
}
