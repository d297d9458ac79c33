import type { CadProgramId } from '../../../shared/cad/programs';

export interface BimMockData {
  readonly levelsTitle: string;
  readonly levels: readonly string[];
  readonly groupsTitle: string;
  readonly groups: readonly { readonly name: string; readonly count: number }[];
}

/** The 32-bit FNV-1a hash over UTF-16 units, taken whole. */
export function fnv1a32(text: string): number {
  let hash = 2_166_136_261;
  for (let at = 0; at < text.length; at += 1) {
    hash = Math.imul(hash ^ text.charCodeAt(at), 16_777_619) >>> 0;
  }
  return hash;
}

/** Each count starts from a least one and has a range above it. */
type Groups = readonly (readonly [name: string, base: number, range: number])[];

const REVIT: Groups = [
  ['Mechanical equipment', 6, 40],
  ['Ducts', 120, 600],
  ['Pipes', 90, 420],
  ['Air terminals', 24, 120],
  ['Plumbing fixtures', 10, 80],
];
const ARCHICAD: Groups = [
  ['Walls', 60, 220],
  ['Slabs', 8, 20],
  ['Columns', 10, 60],
  ['Zones', 12, 40],
  ['MEP elements', 20, 120],
];
const NAVISWORKS: Groups = [
  ['Clash: ducts vs beams', 4, 30],
  ['Clash: pipes vs ducts', 2, 20],
  ['Viewpoints', 3, 9],
  ['Markups', 0, 12],
];

/** Stands in for the content of a file that can't be read yet; the same for the same name. */
export function bimMockData(program: CadProgramId, name: string): BimMockData {
  const storeys = storeyNames(3 + (fnv1a32(name) % 3));
  const counted = (groups: Groups) =>
    groups.map(([group, base, range], at) => ({
      name: group,
      count: base + (fnv1a32(`${name}:${at + 1}`) % range),
    }));
  switch (program) {
    case 'navisworks':
      return {
        levelsTitle: 'Selection tree',
        levels: ['Architecture', 'Structure', 'MEP', ...storeys.slice(0, 2)],
        groupsTitle: 'Sets',
        groups: counted(NAVISWORKS),
      };
    case 'archicad':
      return { levelsTitle: 'Stories', levels: storeys, groupsTitle: 'Elements', groups: counted(ARCHICAD) };
    default:
      return { levelsTitle: 'Levels', levels: storeys, groupsTitle: 'Categories', groups: counted(REVIT) };
  }
}

function storeyNames(count: number): readonly string[] {
  return Array.from({ length: count }, (_, at) =>
    at === 0 ? 'Ground floor' : at === count - 1 ? 'Roof' : `Level ${at + 1}`,
  );
}
