import type { RevitCreateKind, RevitCreateOp } from '../../../../../shared/cad/revit/operations';
import { isRecord } from '../../../../../shared/isRecord';
import type { PreviewShape } from '../../../../plans/tools/previewShapes';
import type { RevitCreateSpec, RevitOutcome, RevitTargetView, RevitToolContext } from '../../editorTypes';
import type { CreatedData } from '../../edits/createdData';
import { revitCreateOp } from '../../edits/placementOps';

type Fields = Readonly<Record<string, unknown>>;

interface Placement extends Pick<RevitCreateSpec, 'label' | 'tool' | 'ops'> {
  readonly ghost?: readonly PreviewShape[];
  /** Keys of the operations whose elements count as placed; defaults to all of them. */
  readonly primary?: readonly string[];
  readonly dependsOn?: readonly string[];
}

/** The story and the view in which elements are created. */
interface Target extends Pick<RevitToolContext, 'story'> {
  targetView(): Pick<RevitTargetView, 'id'> | null;
}

/** Returns a request for new model elements on the current story. */
export function revitModelSpec({ story, targetView }: Target, placement: Placement): RevitCreateSpec {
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
    viewId: targetView()?.id ?? null,
  };
}

/** Returns a request for new annotations in a view, or null if no story is shown. */
export function revitAnnotationSpec(
  { story }: Pick<RevitToolContext, 'story'>,
  view: Pick<RevitTargetView, 'id'>,
  placement: Placement,
): RevitCreateSpec | null {
  return story() && { ...revitModelSpec({ story, targetView: () => view }, placement), annotation: true };
}

/** Creates the operation for an annotation. Its `data` includes the view. */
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

/** The parts of a tool's context that a placement needs. */
export type Place = Pick<RevitToolContext, 'edits' | 'creates' | 'placed' | 'publish' | 'redraw'>;

/** Sends a placement to Revit. `onDone` is called with true if it was applied or is waiting for the agent. */
export function runRevitPlacement(
  context: Place,
  spec: RevitCreateSpec,
  onDone?: (isDone: boolean, outcome: RevitOutcome) => void,
): void {
  context.creates();
  void context.edits.runCreate(spec).then(({ status, created, outcome }) => {
    const ids = spec.primary.flatMap((key) => created.get(key) ?? []);
    if (status === 'applied' && ids.length > 0) context.placed(ids.map(String));
    onDone?.(status !== 'failed', outcome);
    context.publish();
    context.redraw();
  });
}

/**
 * Whether two requests have the same content. The second can then reuse the key of the first, so that nothing
 * is created twice.
 */
export function isSamePlacement(one: RevitCreateSpec, other: RevitCreateSpec): boolean {
  const contentOf = ({ ops }: RevitCreateSpec) => JSON.stringify(ops.map(({ kind, data }) => [kind, data]));
  return contentOf(one) === contentOf(other);
}

/**
 * Sends placements for tools that keep their drawing until it has been created. If Revit may already have
 * applied a placement, or the user may still retry it from a message, the same drawing is sent with the same
 * key, so that it is created only once.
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
