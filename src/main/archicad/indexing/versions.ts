import { createHash } from 'node:crypto';
import type { CategoryValue } from '../../../shared/cad/archicad/answers/categories';
import { namedGuidOf } from '../../../shared/cad/archicad/guids';
import type { PlanElement } from '../../../shared/cad/plan';
import { recordsOf } from '../../../shared/read';
import { elementsOf } from '../bridge';
import { listIn } from '../values';
import type { ArchicadCommandSession } from './ArchicadCommandSession';
import type { Classifications } from './assignments';
import type { PropertyValues } from './properties';

/** Data of an element that users can change without Archicad counting this as a change of the element. */
export interface DigestInputs {
  readonly classifications: Classifications | undefined;
  readonly categories: readonly CategoryValue[] | undefined;
  readonly properties: PropertyValues | undefined;
  readonly option: string | undefined;
  readonly group: string | undefined;
}

const sha1 = (text: string): string => createHash('sha1').update(text).digest('hex');

/**
 * Returns the part of an element's version that depends on its assignments and on the project's own
 * properties.
 */
export function elementDigest(inputs: DigestInputs, digestProperties: ReadonlySet<string>): string {
  const { classifications, categories = [], properties, option = '', group = '' } = inputs;
  const values = [...(properties ?? [])].flatMap(([guid, cell]) =>
    cell && digestProperties.has(guid) ? [`${guid}=${cell.num ?? ''}|${cell.text ?? ''}`] : [],
  );
  const parts = [
    [...(classifications ?? [])].map(([system, item]) => `${system}=${item}`).sort(),
    categories.map(({ type, guid }) => `${type}=${guid}`).sort(),
    values.sort(),
    option,
    group,
  ];
  return sha1(JSON.stringify(parts)).slice(0, 10);
}

/** Returns a replacement for the modification stamp, in case Archicad provides none. */
export function elementShapeStamp({ type, story, layer, id, box }: PlanElement): string {
  const sides = box ? [box.xMin, box.yMin, box.zMin, box.xMax, box.yMax, box.zMax] : [];
  const millimetres = sides.map((side) => Math.round(side * 1000)).join(',');
  return `h${sha1([type, story, layer, id, millimetres].join('|')).slice(0, 16)}`;
}

const STAMPS_MS = 120_000;

/** Returns null if the command returns no stamps. */
export async function readModificationStamps(
  io: ArchicadCommandSession,
  ids: readonly string[],
): Promise<ReadonlyMap<string, string> | null> {
  if (ids.length === 0) return new Map();
  const parameters = { elements: elementsOf(ids), maxCount: ids.length };
  const answer = await io.tryTapir('GetModificationStampsOfElements', parameters, STAMPS_MS);
  if (!answer) return null;
  const stamps = new Map<string, string>();
  for (const entry of recordsOf(listIn(answer))) {
    const guid = namedGuidOf(entry);
    const { modiStamp } = entry;
    if (guid && (typeof modiStamp === 'string' || typeof modiStamp === 'number')) {
      stamps.set(guid, `s${modiStamp}`);
    }
  }
  return stamps.size > 0 ? stamps : null;
}
