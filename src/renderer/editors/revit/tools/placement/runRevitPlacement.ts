import type { RevitCreateKind, RevitCreateOp } from '../../../../../shared/cad/revit/operations';
import { isRecord } from '../../../../../shared/isRecord';
import type { PreviewShape } from '../../../../plans/tools/previewShapes';
import type { RevitCreateSpec, RevitOutcome, RevitTargetView, RevitToolContext } from '../../editorTypes';
import type { CreatedData } from '../../edits/createdData';
import { revitCreateOp } from '../../edits/placementOps';

type Fields = Readonly<Record<string, unknown>>;

interface Placement extends Pick<RevitCreateSpec, 'label' | 'tool' | 'ops'> {
  readonly ghost?: readonly PreviewShape[];
  /** Without it, all that the operations make counts as placed. */
  readonly primary?: readonly string[];
  readonly dependsOn?: readonly string[];
}

/** New elements of the model, on the story that is shown. */
export function revitModelSpec(
  { story }: Pick<RevitToolContext, 'story'>,
  placement: Placement,
): RevitCreateSpec {
  const { ops, ghost = [], primary = ops.map(({ key }) => key), dependsOn = [] } = placement;
  return {
    type: 'create',
    key: crypto.randomUUID(),
    label: placement.label,
    tool: placement.tool,
    story: story()?.index ?? 0,
    ops,
    primary,
    ghost,
    dependsOn,
  };
}

/** New elements of a view; null without a story to draw them on. */
export function revitAnnotationSpec(
  context: Pick<RevitToolContext, 'story'>,
  { id: viewId }: Pick<RevitTargetView, 'id'>,
  placement: Placement,
): RevitCreateSpec | null {
  return context.story() && { ...revitModelSpec(context, placement), viewId, annotation: true };
}

/** Its data names the view. */
export function revitAnnotationOp<Data extends Fields>(
  kind: RevitCreateKind,
  data: CreatedData<Data>,
  category: string | null,
  count?: number,
  expected: Fields = {},
): RevitCreateOp {
  const view = isRecord(data.view) ? data.view.id : undefined;
  return revitCreateOp<Fields>(
    kind,
    data,
    {
      ...(category !== null && { category: { builtin: category } }),
      ...(typeof view === 'number' && { owner_view: view }),
      ...expected,
    },
    count,
  );
}

/** Where a placement is noted that was handed over. */
export type Place = Pick<RevitToolContext, 'edits' | 'placed' | 'publish' | 'redraw'>;

/** Hands over what was drawn. `onDone` hears whether it is on its way, or there. */
export function runRevitPlacement(
  context: Place,
  spec: RevitCreateSpec,
  onDone?: (isDone: boolean, outcome: RevitOutcome) => void,
): void {
  void context.edits.runCreate(spec).then(({ status, created, outcome }) => {
    const ids = spec.primary.flatMap((key) => created.get(key) ?? []);
    if (status === 'applied' && ids.length > 0) context.placed(ids.map(String));
    onDone?.(status !== 'failed', outcome);
    context.publish();
    context.redraw();
  });
}

/** Sent again under the same key, it is made once. */
export function isSamePlacement(one: RevitCreateSpec, other: RevitCreateSpec): boolean {
  const contentOf = ({ ops }: RevitCreateSpec) => JSON.stringify(ops.map(({ kind, data }) => [kind, data]));
  return contentOf(one) === contentOf(other);
}

/**
 * For a tool that keeps its drawing until it is made. One that Revit may have made unheard, or may still be sent
 * from the message about it, goes out under the same key again, and so is made once.
 */
export function createPlacementRunner(
  context: Place,
): (spec: RevitCreateSpec, onDone: (isDone: boolean) => void) => void {
  let open: RevitCreateSpec | null = null;
  return (drawn, onDone) => {
    const spec = open && isSamePlacement(open, drawn) ? open : drawn;
    runRevitPlacement(context, spec, (isDone, outcome) => {
      const isOpen = outcome.status === 'unknown' || (outcome.status === 'refused' && outcome.isUnseen);
      open = isOpen ? spec : null;
      onDone(isDone);
    });
  };
}
