import type { PlanDocument, PlanElement } from '../../../shared/cad/plan';

/** Records with x and y that are not positions. */
const SIZES: ReadonlySet<string> = new Set(['dimensions', 'direction']);

/** Returns a plan with `count` elements, made of copies of a house in a square grid. */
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
    // Only coordinates and ids have changed, so the type is the same.
    return moved(house.elements) as PlanElement[];
  });
  return { ...house, elements: elements.flat().slice(0, count) };
}
