import type { PlanDocument, PlanElement } from '../../../shared/cad/plan';

/** Records with an x and a y that aren't places. */
const SIZES: ReadonlySet<string> = new Set(['dimensions', 'direction']);

/** A plan of that many elements: the same house again and again, in a square of them. */
export function manyHouses(house: PlanDocument, count: number): PlanDocument {
  const perRow = Math.ceil(Math.sqrt(count / house.elements.length));
  const guids = new Set(house.elements.map(({ guid }) => guid));
  const elements = Array.from({ length: Math.ceil(count / house.elements.length) }, (_, number) => {
    const dx = (number % perRow) * 20;
    const dy = Math.floor(number / perRow) * 17;
    const moved = (value: unknown, key = ''): unknown => {
      if (typeof value === 'string') return guids.has(value) ? `${value}#${number}` : value;
      if (typeof value !== 'object' || value === null) return value;
      if (Array.isArray(value)) return value.map((one) => moved(one));
      const record = Object.fromEntries(Object.entries(value).map(([name, one]) => [name, moved(one, name)]));
      if (SIZES.has(key)) return record;
      for (const [names, by] of [
        [['x', 'xMin', 'xMax'], dx],
        [['y', 'yMin', 'yMax'], dy],
      ] as const) {
        for (const name of names) if (typeof record[name] === 'number') record[name] += by;
      }
      return record;
    };
    // Everything but places and names stays as it was, so the form does too.
    return moved(house.elements) as PlanElement[];
  });
  return { ...house, elements: elements.flat().slice(0, count) };
}
