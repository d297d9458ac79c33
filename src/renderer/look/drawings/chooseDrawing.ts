import { foldedText } from '../../../shared/foldedText';
import type { LookShot } from '../../../shared/records/look';
import { shortened } from '../../../shared/shortened';
import type { DrawingEntry } from './loadDrawingSet';

const NAMED_DRAWINGS = 30;

/**
 * Returns the name of a drawing with its reference in front. The name of a sheet already begins with its
 * reference.
 */
export const fullName = ({ kind, ref, name }: DrawingEntry): string =>
  ref && kind !== 'sheet' ? `${ref} ${name}` : name;

/** Returns the drawing that a shot asks for. Throws if it names one that doesn't exist. */
export function chooseDrawing(
  drawings: readonly DrawingEntry[],
  { drawing, level }: Pick<LookShot, 'drawing' | 'level'>,
  notes: string[],
): DrawingEntry {
  const [first] = drawings;
  if (!first) throw new Error('This project has no drawings to look at.');
  const plans = drawings.filter(({ kind }) => kind === 'floor_plan');
  if (typeof drawing === 'number') {
    const found = drawings[drawing];
    if (!found) throw new Error(`drawing ${drawing} is not in the list (0–${drawings.length - 1})`);
    return found;
  }
  if (drawing !== undefined) {
    const found = drawingNamed(drawings, plans, key(drawing));
    if (found) return found;
    const named = shortened(drawings.map(fullName), NAMED_DRAWINGS).join(', ');
    throw new Error(`no drawing called ${JSON.stringify(drawing)}; drawings: ${named}`);
  }
  if (level !== undefined) {
    const found = planOfLevel(plans, level);
    if (found) return found;
    notes.push(`level ${JSON.stringify(level)} not found; showing the first floor plan`);
  }
  return plans[0] ?? first;
}

const key = (text: string | undefined) => foldedText((text ?? '').trim());

function drawingNamed(
  drawings: readonly DrawingEntry[],
  plans: readonly DrawingEntry[],
  wanted: string,
): DrawingEntry | undefined {
  return (
    drawings.find(({ id }) => key(id) === wanted) ??
    drawings.find(({ ref }) => ref && key(ref) === wanted) ??
    drawings.find(({ name }) => key(name) === wanted) ??
    drawings.find((entry) => key(fullName(entry)) === wanted) ??
    drawings.find(({ name }) => key(name).includes(wanted)) ??
    plans.find(({ level }) => key(level) === wanted)
  );
}

function planOfLevel(plans: readonly DrawingEntry[], level: string | number): DrawingEntry | undefined {
  if (typeof level === 'number') {
    return plans.find(({ source }) => source.kind === 'story' && source.story === level) ?? plans[level];
  }
  const wanted = key(level);
  return (
    plans.find((plan) => key(plan.level) === wanted) ?? plans.find((plan) => key(plan.level).includes(wanted))
  );
}
