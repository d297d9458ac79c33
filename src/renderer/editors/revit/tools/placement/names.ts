import type { PlanDocument } from '../../../../../shared/cad/plan';
import { nextElementName } from '../../../../plans/rooms/nextElementName';
import type { RevitLevel } from '../../editorTypes';

/** Unique names and numbers for new elements. */

type Elements = Pick<PlanDocument, 'elements'>;

const MAX_TRIES = 10_000;
/** Matches names that can be continued, such as "12", "A", "AB" or "A-1", but not "North". */
const GRID_NAME = /^(?:[a-z]{0,3}[-. ]?\d{1,4}|[a-z]{1,2})$/i;

function uniqueRevitName(name: string, taken: ReadonlySet<string>): string {
  let free = name;
  for (let tries = 0; taken.has(free) && tries < MAX_TRIES; tries++) free = nextElementName(free);
  return free;
}

/** Cached, because the grid tool needs the names on every pointer move. */
const gridNames = new WeakMap<Elements['elements'], readonly string[]>();

/** Returns the names in the order in which the grids were created. */
function revitGridNames({ elements }: Elements): readonly string[] {
  const known = gridNames.get(elements) ?? readGridNames(elements);
  gridNames.set(elements, known);
  return known;
}

function readGridNames(elements: Elements['elements']): readonly string[] {
  const names = new Map(
    elements.flatMap(({ type, guid, label }) =>
      type === 'Grid' && label?.text ? [[guid, label.text] as const] : [],
    ),
  );
  const age = (guid: string) => Number(guid) || 0;
  return [...names].sort(([a], [b]) => age(a) - age(b)).map(([, name]) => name);
}

export function nextRevitGridName(plan: Elements): string {
  const names = revitGridNames(plan);
  const last = names.findLast((name) => GRID_NAME.test(name));
  return uniqueRevitName(last === undefined ? '1' : nextElementName(last), new Set(names));
}

export const isRevitGridNameTaken = (plan: Elements, name: string): boolean =>
  revitGridNames(plan).includes(name.trim());

/** Returns the next number for rooms or spaces. Without a category, the numbers of both are considered. */
export function nextRevitRoomNumber({ elements }: Elements, category?: 'revit:room' | 'revit:space'): string {
  const numbers = elements.flatMap(({ zone }) =>
    zone && (category === undefined || zone.category === category) ? [zone.number] : [],
  );
  let last: { readonly number: string; readonly value: number } | null = null;
  for (const number of numbers) {
    const [digits] = /\d+$/.exec(number) ?? [];
    if (digits && Number(digits) > (last?.value ?? -1)) last = { number, value: Number(digits) };
  }
  return uniqueRevitName(last ? nextElementName(last.number) : '1', new Set(numbers));
}

export function nextRevitLevelName(levels: readonly Pick<RevitLevel, 'name' | 'elevation_m'>[]): string {
  const last = levels
    .filter(({ name }) => /\d$/.test(name))
    .reduce<(typeof levels)[number] | null>(
      (top, level) => (top && top.elevation_m >= level.elevation_m ? top : level),
      null,
    );
  const name = last ? nextElementName(last.name) : `Level ${levels.length + 1}`;
  return uniqueRevitName(name, new Set(levels.map((level) => level.name)));
}
