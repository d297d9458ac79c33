import type { ViewDatabase } from '../../../../shared/cad/plan';
import { nextElementName } from '../../../plans/rooms/nextElementName';

type Databases = readonly ViewDatabase[];
/** IDs that are about to be used and aren't in the list of databases yet. */
type Names = readonly string[];

const normal = (id: string) => id.trim().toLowerCase();

function worksheetIds(list: Databases): Names {
  return list.flatMap(({ kind, referenceId }) =>
    kind === 'Worksheet' && referenceId?.trim() ? [referenceId.trim()] : [],
  );
}

export function isWorksheetIdTaken(list: Databases, id: string, extra: Names = []): boolean {
  return [...worksheetIds(list), ...extra].some((taken) => normal(taken) === normal(id));
}

export const worksheetIdTakenText = (id: string): string =>
  `The ID ${id} is used by another worksheet. Pick another one.`;

export function uniqueWorksheetId(list: Databases, id: string, extra: Names = []): string {
  let free = id;
  while (isWorksheetIdTaken(list, free, extra)) free = nextElementName(free);
  return free;
}

/** Returns the ID that follows the one with the highest number. */
export function nextWorksheetId(list: Databases, extra: Names = []): string {
  let last = 'W-00';
  let highest = 0n;
  for (const id of [...worksheetIds(list), ...extra]) {
    const [digits] = /\d+$/.exec(id) ?? [];
    if (digits && BigInt(digits) >= highest) [last, highest] = [id, BigInt(digits)];
  }
  return uniqueWorksheetId(list, nextElementName(last), extra);
}

export function duplicateWorksheetName(name: string, list: Databases): string {
  const taken = new Set(list.filter(({ kind }) => kind === 'Worksheet').map((worksheet) => worksheet.name));
  const copy = `${name} Copy`;
  let free = copy;
  for (let count = 2; taken.has(free); count++) free = `${copy} ${count}`;
  return free;
}
