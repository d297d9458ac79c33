import type { CadProgramId } from '../../../shared/cad/programs';

export interface BimMockData {
  readonly levelsTitle: string;
  readonly levels: readonly string[];
  readonly groupsTitle: string;
  readonly groups: readonly string[];
}

/** Returns the 32-bit FNV-1a hash, computed over UTF-16 units instead of bytes. */
export function fnv1a32(text: string): number {
  let hash = 2_166_136_261;
  for (let at = 0; at < text.length; at += 1) {
    hash = Math.imul(hash ^ text.charCodeAt(at), 16_777_619) >>> 0;
  }
  return hash;
}

const REVIT = ['Mechanical equipment', 'Ducts', 'Pipes', 'Air terminals', 'Plumbing fixtures'];
const ARCHICAD = ['Walls', 'Slabs', 'Columns', 'Zones', 'MEP elements'];
const NAVISWORKS = ['Clash: ducts vs beams', 'Clash: pipes vs ducts', 'Viewpoints', 'Markups'];

/**
 * Returns an example of what such a file contains, because these files can't be read yet. The storeys depend
 * only on the file name.
 */
export function bimMockData(program: CadProgramId, name: string): BimMockData {
  const storeys = storeyNames(3 + (fnv1a32(name) % 3));
  switch (program) {
    case 'navisworks':
      return {
        levelsTitle: 'Selection tree',
        levels: ['Architecture', 'Structure', 'MEP', ...storeys.slice(0, 2)],
        groupsTitle: 'Sets',
        groups: NAVISWORKS,
      };
    case 'archicad':
      return { levelsTitle: 'Stories', levels: storeys, groupsTitle: 'Elements', groups: ARCHICAD };
    default:
      return { levelsTitle: 'Levels', levels: storeys, groupsTitle: 'Categories', groups: REVIT };
  }
}

function storeyNames(count: number): readonly string[] {
  return Array.from({ length: count }, (_, at) =>
    at === 0 ? 'Ground floor' : at === count - 1 ? 'Roof' : `Level ${at + 1}`,
  );
}
