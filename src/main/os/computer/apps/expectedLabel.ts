import type { HelperElement } from '../../accessibility/helperRecords';
import { ToolError } from '../../toolError';
import type { SeenWindow } from './AppLeases';

/** A control, by its number in the last screenshot or by a point of the window. */
export interface PressTarget {
  readonly elementIndex?: number;
  readonly x?: number;
  readonly y?: number;
}

/** Returns the text that describes a control to the agent. Empty if the control has none. */
export function labelOf({ title, description }: HelperElement): string {
  return title || description;
}

/**
 * Returns the label of the control that the agent has chosen in its last screenshot, which the native program
 * compares before it presses. An earlier press may have changed the controls and their numbers. If the label
 * is missing or not unique, the current controls are compared instead. Throws if they have changed.
 */
export async function expectedLabel(
  seen: SeenWindow['elements'],
  target: PressTarget,
  readElements: () => Promise<readonly HelperElement[]>,
): Promise<string | undefined> {
  const chosen = elementOf(seen ?? [], target);
  if (!chosen && target.elementIndex !== undefined) {
    throw changed(`The last screenshot has no control [${target.elementIndex}].`);
  }
  // The agent has chosen the point in the picture alone.
  if (!seen) return undefined;
  const countAlike = (elements: readonly HelperElement[]) =>
    elements.filter((element) => chosen && labelOf(element) === labelOf(chosen)).length;
  const label = chosen && labelOf(chosen);
  if (label && countAlike(seen) === 1) return label;

  const elements = await readElements();
  const current = elementOf(elements, target);
  const isSame =
    current?.role === chosen?.role &&
    (current && labelOf(current)) === label &&
    countAlike(elements) === countAlike(seen);
  if (!isSame) throw changed('The controls of the window have changed since your last screenshot.');
  return label || undefined;
}

function elementOf(
  elements: readonly HelperElement[],
  { elementIndex, x = Number.NaN, y = Number.NaN }: PressTarget,
): HelperElement | undefined {
  if (elementIndex !== undefined) return elements.find(({ index }) => index === elementIndex);
  // Controls may lie in others, such as a button in a row.
  return elements
    .filter((area) => x >= area.x && x < area.x + area.width && y >= area.y && y < area.y + area.height)
    .sort((a, b) => a.width * a.height - b.width * b.height)[0];
}

function changed(reason: string): ToolError {
  return new ToolError(
    'exec_failed',
    `${reason} This click was not carried out. Take a new screenshot first.`,
  );
}
