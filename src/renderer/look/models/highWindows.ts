import { shortened } from '../../../shared/shortened';
import { countLabel } from '../../kit/text/text';
import { levelKey } from '../../models/loading/levels';
import { metres, normaliseTypeName } from '../numbers';
import type { LookElement, LookModel } from './LookModel';
import type { ShotLevel, ShotSelection } from './selection';

const MAX_NAMED = 20;

/**
 * Tells the agent which windows of a level are missing in its plan because they begin above the cut, as in
 * cellars and bathrooms. Otherwise it would say that these rooms have no window.
 */
export function highWindowsNote(
  { elements }: LookModel,
  { shown }: ShotSelection,
  level: ShotLevel,
  cutHeight: number,
): readonly string[] {
  const missing = shown.flatMap((index) => {
    const element = elements[index];
    const bottom = element?.shape?.box.min.y ?? -Infinity;
    if (!element || bottom < cutHeight || !isWindow(element) || !isOn(level, element, bottom)) return [];
    const { id, name } = element;
    return [`${name ? `${name} (${id})` : id} at ${metres(bottom - level.floor)} m`];
  });
  if (missing.length === 0) return [];
  const list = shortened(missing, MAX_NAMED).join(', ');
  const are = missing.length === 1 ? 'begins above the cut and isn’t' : 'begin above the cut and aren’t';
  return [
    `${countLabel(missing.length, 'window')} of this storey ${are} shown: ${list}. A higher \`cut_height\` cuts through them.`,
  ];
}

const isWindow = ({ type = '' }: LookElement) => normaliseTypeName(type) === 'window';

function isOn({ name, next = Infinity }: ShotLevel, { storey }: LookElement, bottom: number): boolean {
  return storey === undefined ? bottom < next : levelKey(storey) === levelKey(name);
}
