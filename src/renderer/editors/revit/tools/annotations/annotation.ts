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

/** Functions shared by all annotation tools. */

type Fields = Readonly<Record<string, unknown>>;

/** Prepares an annotation tool. Returns the reason if it can't start. */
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

/** Converts a length on paper in mm to metres in the plan. */
export const metresOnPaper = ({ scale }: Pick<RevitTargetView, 'scale'>, millimetres: number): number =>
  (millimetres * scale) / 1000;

export interface RevitAnnotation<Data extends Fields = Fields> {
  readonly label: string;
  readonly kind: RevitCreateKind;
  /** Data for Revit. The view is added later. */
  readonly data: CreatedData<Data>;
  /** Built-in name of the category. Absent if it depends on the annotated element. */
  readonly category?: string;
  /** Further values that Revit checks on the new annotation. */
  readonly expected?: Fields;
  /** Expected number of new annotations; defaults to 1. */
  readonly count?: number;
  readonly ghost?: readonly PreviewShape[];
  /** Ids of the elements to which the annotation refers. */
  readonly dependsOn?: readonly string[];
}

/** Returns null if no story is shown. */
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

/**
 * Creates an annotation in a view. `onDone` is called with true if the annotation was created or is waiting
 * for the agent.
 */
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
