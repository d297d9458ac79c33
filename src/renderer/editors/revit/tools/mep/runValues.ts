import type { MepBlock, PlanConnector } from '../../../../../shared/cad/plan';
import { numberOr } from '../../../../../shared/read';
import type { RevitPlacementState } from '../../editorTypes';
import type { PlacementValues } from '../placement/defaults';
import { roundLength } from '../placement/values';
import type { RunKind, RunTool } from './runKinds';

/** Shape and position of the next segment of a run, according to the settings. */
export interface RunLook {
  readonly isRound: boolean;
  /** Width or diameter. */
  readonly across: number;
  readonly height: number;
  /** Elevation of the middle above the level. */
  readonly elevation: number;
  /** In degrees; negative for a segment that falls. */
  readonly slope: number;
  /** Edges of the segment that follow the drawn line; null if its middle does. */
  readonly justification: {
    readonly horizontal?: 'left' | 'right';
    readonly vertical?: 'top' | 'bottom';
  } | null;
}

type Placement = Pick<RevitPlacementState<RunTool>, 'type' | 'values'>;
type Values = PlacementValues<RunTool>;

export const ELEVATION = 'RBS_OFFSET_PARAM';

export function runLook(kind: RunKind, { type, values }: Placement): RunLook {
  const sizeOf = (size: RunKind['width']) => (size ? numberOr(values[size.key], size.defaultValue) : 0);
  const isRound = kind.isRound(type);
  const across = sizeOf(isRound ? kind.diameter : kind.width);
  return {
    isRound,
    across,
    height: isRound ? across : sizeOf(kind.height),
    elevation: numberOr(values[ELEVATION], kind.elevation),
    slope: kind.slopes ? slopeOf(values) : 0,
    justification: justificationOf(values),
  };
}

function slopeOf({ slopeMode, slopePct }: Values): number {
  if (slopeMode !== 'up' && slopeMode !== 'down') return 0;
  const degrees = (Math.atan(numberOr(slopePct, 1) / 100) * 180) / Math.PI;
  return roundLength(slopeMode === 'down' ? -degrees : degrees);
}

function justificationOf({ justH, justV }: Values): RunLook['justification'] {
  const horizontal = ({ 0: 'left', 2: 'right' } as const)[Math.round(numberOr(justH, 1))];
  const vertical = ({ 0: 'top', 2: 'bottom' } as const)[Math.round(numberOr(justV, 1))];
  if (!horizontal && !vertical) return null;
  return { ...(horizontal && { horizontal }), ...(vertical && { vertical }) };
}

/** Returns the size of a connector or another run as placement values of this kind. */
export function inheritedSize(
  { diameter, width, height }: RunKind,
  from: Pick<MepBlock, 'diameter' | 'width' | 'height'>,
): Values {
  if (from.diameter && diameter) return { [diameter.key]: roundLength(from.diameter) };
  if (!from.width || !from.height || !width || !height) return {};
  return { [width.key]: roundLength(from.width), [height.key]: roundLength(from.height) };
}

export const connectorSize = ({ shape, radius, width, height }: PlanConnector) => ({
  ...(shape === 'round' && radius
    ? { diameter: 2 * radius }
    : { ...(width && { width }), ...(height && { height }) }),
});
