import type { EditedArchicad, OpResult } from './kinds/operationKind';
import { ifRefused } from './replies';

/**
 * Dolva doesn't overwrite what others have changed since a dialog has read it, or since the edit that is
 * being undone.
 */

type Fields = Readonly<Record<string, unknown>>;

interface TextChange {
  readonly set: Fields;
  /** The values that the user has seen. Without them, changes by others can't be detected. */
  readonly before: Fields | undefined;
  /** Returns the current values, or undefined if Archicad no longer lists the item. */
  readonly readNow: () => Promise<Fields | undefined>;
  /** Returns the name by which the user knows the item. */
  readonly nameOf: (now: Fields) => string;
  readonly write: (set: Fields) => Promise<Partial<OpResult>>;
}

/**
 * Writes texts and lists unless someone else has changed one of them in the meantime. An undo or redo still
 * writes the unchanged ones, because no dialog is open that could show the changes and try again.
 */
export async function writeUnlessChanged(
  { isStep }: EditedArchicad,
  { set, before = {}, readNow, nameOf, write }: TextChange,
): Promise<Partial<OpResult>> {
  const names = Object.keys(set).filter((name) => set[name] !== undefined && before[name] !== undefined);
  const now = names.length > 0 ? await readNow().catch(ifRefused(undefined)) : undefined;
  if (!now) return write(set);
  const isChanged = (name: string) =>
    ![before[name], set[name]].map(comparable).includes(comparable(now[name]));
  const changed = names.filter(isChanged);
  if (changed.length === 0) return write(set);
  const left = Object.entries(set).filter(([name, value]) => value !== undefined && !changed.includes(name));
  return isStep && left.length > 0 ? write(Object.fromEntries(left)) : heldBackResult([nameOf(now)]);
}

/**
 * Returns a text for comparing values. Archicad preserves neither the line endings nor the order of lists.
 */
function comparable(value: unknown): string {
  if (Array.isArray(value)) return JSON.stringify(value.toSorted());
  return String(value ?? '')
    .replace(/\r\n?/g, '\n')
    .trim();
}

/**
 * Returns the result of an edit that wrote nothing. Only the first message is shown, so it lists all names.
 */
export function heldBackResult(names: readonly string[], ids = names): Pick<OpResult, 'failed'> {
  const were = names.length === 1 ? 'was' : 'were';
  const named = names.map((name) => `“${name}”`).join(' and ');
  const message = `${named} ${were} changed in Archicad in the meantime and ${were} not overwritten`;
  return { failed: ids.map((id) => ({ id, message, isHeldBack: true })) };
}
