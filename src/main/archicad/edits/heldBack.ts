import type { RefusedElement } from '../../../shared/cad/archicad/operations';
import type { EditedArchicad, OpResult } from './kinds';
import { ifRefused } from './replies';

/** What others have changed since a dialog read it, or since an edit that is undone. Dolva doesn't write over it. */

type Fields = Readonly<Record<string, unknown>>;

interface TextChange {
  readonly set: Fields;
  /** The values that the change was made on. Without them nothing can be compared. */
  readonly before: Fields | undefined;
  /** Returns the current values; undefined for what Archicad no longer lists. */
  readonly readNow: () => Promise<Fields | undefined>;
  /** What the user calls it. */
  readonly nameOf: (now: Fields) => string;
  readonly write: (set: Fields) => Promise<Partial<OpResult>>;
}

/**
 * Writes texts and lists unless somebody else has changed one of them meanwhile. An undo or redo still writes the
 * others: no dialog is open that could show the changes and try again.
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

/** Archicad keeps neither line ends nor the order of lists as they were written. */
function comparable(value: unknown): string {
  if (Array.isArray(value)) return JSON.stringify(value.toSorted());
  return String(value ?? '')
    .replace(/\r\n?/g, '\n')
    .trim();
}

/** The result of an edit that left all of it alone. Only the first message is shown, so it names everything. */
export function heldBackResult(names: readonly string[], ids = names): Partial<OpResult> {
  const [are, stay, they] = names.length === 1 ? ['was', 'stays', 'it is'] : ['were', 'stay', 'they are'];
  const named = names.map((name) => `“${name}”`).join(' and ');
  const message = `${named} ${are} changed in Archicad meanwhile and ${stay} as ${they} there`;
  const failed = ids.map((id): RefusedElement => ({ id, message, isHeldBack: true }));
  return { failed, lapsed: message };
}
