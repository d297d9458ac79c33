import type { LegendEntry } from '../../../shared/records/look';
import { typeCounts } from '../numbers';

const PALETTE = [
  '#4e79a7',
  '#59a14f',
  '#e15759',
  '#76b7b2',
  '#edc948',
  '#b07aa1',
  '#ff9da7',
  '#9c755f',
  '#4a4f59',
  '#8cd17d',
] as const;
export const OTHER_TYPES = '#b8bcc4';
export const FOCUS = '#e8590c';

export interface TypeColours {
  readonly colourOf: (type: string | undefined) => string;
  readonly legend: readonly LegendEntry[];
}

/** Assigns a colour to each of the most frequent types. */
export function typeColours(elements: Iterable<{ readonly type?: string }>): TypeColours {
  const types = typeCounts(elements).map(([type]) => type);
  const named = PALETTE.flatMap((color, at) => {
    const type = types[at];
    return type === undefined ? [] : [{ type, color }];
  });
  const colours = new Map(named.map(({ type, color }) => [type, color]));
  const rest = types.length - named.length;
  return {
    colourOf: (type) => colours.get(type || 'Element') ?? OTHER_TYPES,
    legend: rest > 0 ? [...named, { type: `other (${rest} types)`, color: OTHER_TYPES }] : named,
  };
}
