import { guidOf } from '../../../../shared/cad/archicad/guids';
import type { DimensionBlock, DimensionWitness, WitnessReference } from '../../../../shared/cad/plan';
import { roundTo } from '../../../../shared/geometry/roundTo';
import { fieldsOf, filledOr, numberOr, recordsOf, textOr } from '../../../../shared/read';
import { pointOf } from '../../values';
import type { Details } from './construction';

const MIN_DIRECTION_LENGTH = 1e-9;

/** Returns null if the dimension has no position or direction. */
export function readDimension(data: Details): DimensionBlock | null {
  const linePos = pointOf(data.dimensionLinePosition);
  const { x, y } = fieldsOf(data.direction);
  const dx = numberOr(x, 0);
  const dy = numberOr(y, 0);
  const length = Math.hypot(dx, dy);
  if (!linePos || length < MIN_DIRECTION_LENGTH) return null;
  const settings = fieldsOf(data.settings);
  return {
    direction: { x: roundTo(dx / length, 6), y: roundTo(dy / length, 6) },
    linePos,
    witnesses: recordsOf(data.witnessPoints).flatMap((witness) => readWitness(witness) ?? []),
    settings: {
      appearance: filledOr(settings.appearance, filledOr(data.appearance, 'Linear')),
      linePen: numberOr(settings.linePen, 1),
      markerType: textOr(settings.markerType, ''),
      markerPen: numberOr(settings.markerPen, 1),
      markerSize: numberOr(settings.markerSize, 0),
      witnessForm: textOr(settings.witnessForm, ''),
      witnessVal: numberOr(settings.witnessVal, 0),
      textPosition: textOr(settings.textPosition, ''),
      textHeight: numberOr(settings.textHeight, 0),
      textPen: numberOr(settings.textPen, 1),
      textFont: textOr(settings.textFont, ''),
      textFrame: settings.textFrame === true,
    },
  };
}

function readWitness(witness: Details): DimensionWitness | null {
  const at = pointOf(witness.coordinate);
  const onLine = pointOf(witness.dimensionPosition);
  if (!at || !onLine) return null;
  const measured = { at, onLine, value: roundTo(numberOr(witness.dimensionValue, 0), 4) };
  const base = guidOf(witness.baseElementId);
  if (!base) return measured;
  return { ...measured, base, ref: witnessReference(witness) };
}

export const witnessReference = (witness: Details): WitnessReference => ({
  line: witness.line === true,
  inIndex: numberOr(witness.inIndex, 0),
  special: numberOr(witness.special, 0),
  nodeType: numberOr(witness.nodeType, 0),
  nodeStatus: numberOr(witness.nodeStatus, 0),
  nodeId: numberOr(witness.nodeId, 0),
});
