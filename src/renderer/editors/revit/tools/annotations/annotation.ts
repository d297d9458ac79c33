import type { RevitCreateKind } from '../../../../../shared/cad/revit/operations';
import type { PreviewShape } from '../../../../plans/tools/previewShapes';
import type {
  RevitCreateSpec,
  RevitOutcome,
  RevitTargetView,
  RevitToolContext,
  RevitToolSpec,
} from '../../editorTypes';
import type { CreatedData } from '../../edits/createdData';
import { revitAnnotationOp, revitAnnotationSpec, runRevitPlacement } from '../placement/runRevitPlacement';
import { startRevitPlacement } from '../placement/startRevitPlacement';

/** What all tools share that write onto a view. */

type Fields = Readonly<Record<string, unknown>>;

/** Sets up what the tool places; answers why it can't, if so. */
export function startAnnotation(
  context: RevitToolContext,
  spec: RevitToolSpec,
  name = spec.label,
): string | undefined {
  if (!context.targetView()) return `${name}: this tab shows no Revit view`;
  startRevitPlacement(context, spec);
  context.store.getState().setSelected([]);
  return undefined;
}

/** How many metres of the plan so many millimetres of paper cover. */
export const metresOnPaper = ({ scale }: Pick<RevitTargetView, 'scale'>, millimetres: number): number =>
  (millimetres * scale) / 1000;

export interface RevitAnnotation<Data extends Fields = Fields> {
  readonly label: string;
  readonly kind: RevitCreateKind;
  /** The view is added to it. */
  readonly data: CreatedData<Data>;
  /** Built-in; absent where what is annotated decides. */
  readonly category?: string;
  /** What else Revit is to find on it. */
  readonly expected?: Fields;
  /** 1 when absent. */
  readonly count?: number;
  readonly ghost?: readonly PreviewShape[];
  /** The elements that it points at. */
  readonly dependsOn?: readonly string[];
}

/** Null without a story to draw it on. */
export function annotationSpec<Data extends Fields>(
  context: Pick<RevitToolContext, 'story'>,
  { tool }: Pick<RevitToolSpec, 'tool'>,
  view: Pick<RevitTargetView, 'id'>,
  annotation: RevitAnnotation<Data>,
): RevitCreateSpec | null {
  const { kind, category = null, count = 1, expected, ...rest } = annotation;
  const data: Fields = { view: { id: view.id }, ...rest.data };
  const ops = [revitAnnotationOp(kind, data, category, count, expected)];
  const { label, ghost = [], dependsOn = [] } = rest;
  return revitAnnotationSpec(context, view, { label, tool, ops, ghost, dependsOn });
}

/** Has Revit write one onto the view. `onDone` hears whether it is on its way, or there. */
export function placeAnnotation<Data extends Fields>(
  context: RevitToolContext,
  tool: Pick<RevitToolSpec, 'tool'>,
  view: Pick<RevitTargetView, 'id'>,
  annotation: RevitAnnotation<Data>,
  onDone?: (isDone: boolean, outcome: RevitOutcome) => void,
): void {
  const spec = annotationSpec(context, tool, view, annotation);
  if (spec) runRevitPlacement(context, spec, onDone);
}
