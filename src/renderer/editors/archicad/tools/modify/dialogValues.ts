import type { GeometryCommand } from '../../../../../shared/cad/archicad/operations';
import { lengthIn } from '../../../../kit/typedNumber';
import type { FilletChamferSettings } from './modifySettings';

/** What is typed into the dialogs before a tool, which may be anything. */

const numberOf = (text: string): number => {
  const number = Number(text);
  return Number.isFinite(number) ? number : 0;
};

export const copiesIn = (text: string): number => Math.min(500, Math.max(1, Math.round(numberOf(text)) || 1));

/** Of a percentage. */
export const ratioIn = (text: string): number => Math.max(0.01, (numberOf(text) || 100) / 100);

/** In metres. */
export const millimetresIn = (text: string): number => lengthIn(text) ?? 0;

export function chamferOrFillet(
  { mode, radius, distance2 }: FilletChamferSettings,
  corner: readonly [string, string],
): GeometryCommand {
  if (mode === 'fillet') return { command: 'fillet', pairs: [corner], radius };
  const second = distance2 === null ? {} : { distance2 };
  return { command: 'chamfer', pairs: [corner], distance1: radius, ...second };
}
