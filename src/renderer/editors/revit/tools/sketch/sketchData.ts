import { numberOr } from '../../../../../shared/read';
import type { PreviewShape } from '../../../../plans/tools/previewShapes';
import type { RevitToolContext, SketchLine } from '../../editorTypes';
import { revitCurrentLevel } from '../placement/plan';
import { identityParameters, placementTypeRef, planXY, roundLength, valueText } from '../placement/values';
import type { RevitSketchKind, SketchTool } from './kinds';
import type { SketchCheck, SketchLoop } from './validateRevitSketch';

/** Data for creating an element from a sketch. */

type Fields = Readonly<Record<string, unknown>>;

export const DEFAULT_SLOPE = 30;
const CEILING_HEIGHT = 2.6;

/** Returns the data except for the lines. Returns null if there is no level or view for the element. */
export function sketchedElementData(
  context: Pick<RevitToolContext<SketchTool>, 'store' | 'story' | 'placement' | 'targetView'>,
  kind: RevitSketchKind,
): Fields | null {
  const placement = context.placement();
  if (!placement) return null;
  const { values } = placement;
  const type = placementTypeRef(placement);
  if (kind.annotates) {
    const view = context.targetView();
    const style = valueText(values.lineStyle);
    const revision = numberOr(values.revision, 0);
    return (
      view && {
        view: { id: view.id },
        ...(type && { type }),
        ...(style !== '' && { line_style: { name: style } }),
        // Without a revision, Revit assigns the cloud to the latest one.
        ...(revision > 0 && { revision: { id: revision } }),
      }
    );
  }
  const level = revitCurrentLevel(context);
  if (!level) return null;
  const usual = kind.op === 'Ceiling' ? CEILING_HEIGHT : 0;
  const offset = roundLength(numberOr(kind.offsetKey && values[kind.offsetKey], usual));
  return {
    level: { id: level.id },
    ...(type && { type }),
    ...(!kind.open && { offset }),
    ...(kind.open && offset !== 0 && { base_offset: offset }),
    ...(values.structural === true && { structural: true }),
    ...identityParameters(placement),
  };
}

export interface SketchedCourse {
  readonly data: Fields;
  readonly ghost: PreviewShape;
}

/** Returns the data and the preview for checked lines. */
export function sketchedCourse(
  { open, slopes }: RevitSketchKind,
  { loops, path }: SketchCheck,
  lines: readonly SketchLine[],
): SketchedCourse {
  const rings = loops.map(({ points }) => points.map(planXY));
  const [outline] = loops;
  if (open) {
    const { points } = path ?? outline ?? { points: [] };
    const closed = path === null;
    return {
      data: { path: points.map(planXY), ...(closed && { closed }) },
      ghost: { kind: 'path', points, closed },
    };
  }
  return {
    data: {
      ...(rings.length === 1 ? { outline: rings[0] } : { loops: rings }),
      ...(slopes && outline && roofSlopes(outline, lines)),
    },
    ghost: { kind: 'poly', rings: loops.map(({ points }) => points) },
  };
}

/** Returns a single slope if all edges share it, otherwise the slope of each edge that has one. */
function roofSlopes({ segments }: SketchLoop, lines: readonly SketchLine[]): Fields {
  const slopes = segments.flatMap((id, edge) => {
    const line = lines.find((each) => each.id === id);
    return line?.slope ? [{ edge, slope_deg: roundLength(line.angle ?? DEFAULT_SLOPE) }] : [];
  });
  const [first] = slopes;
  if (!first) return {};
  const isEven = slopes.length === segments.length && slopes.every((s) => s.slope_deg === first.slope_deg);
  return isEven ? { slope_deg: first.slope_deg } : { slopes };
}
