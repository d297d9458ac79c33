import type { GeometryCommand } from '../../../../../shared/cad/archicad/operations';
import type { FilletChamferSettings } from './modifySettings';

export const copiesFrom = (typed: number): number => Math.min(500, Math.max(1, Math.round(typed)));

export const ratioFrom = (percent: number): number => Math.max(0.01, percent / 100);

export function chamferOrFillet(
  { mode, radius, distance2 }: FilletChamferSettings,
  corner: readonly [string, string],
): GeometryCommand {
  if (mode === 'fillet') return { command: 'fillet', pairs: [corner], radius };
  const second = distance2 === null ? {} : { distance2 };
  return { command: 'chamfer', pairs: [corner], distance1: radius, ...second };
}
