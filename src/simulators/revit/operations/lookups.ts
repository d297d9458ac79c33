import { Refusal } from '../../frame/bridge';
import { recordOf, textOf } from '../../frame/values';
import type { Document } from '../Document';

export interface Item {
  readonly id: number;
  readonly name: string;
}

export const systems: Readonly<Record<'OST_DuctCurves' | 'OST_PipeCurves', readonly Item[]>> = {
  OST_DuctCurves: [
    { id: 801, name: 'Supply Air' },
    { id: 802, name: 'Return Air' },
    { id: 803, name: 'Exhaust Air' },
  ],
  OST_PipeCurves: [
    { id: 811, name: 'Domestic Cold Water' },
    { id: 812, name: 'Domestic Hot Water' },
    { id: 813, name: 'Sanitary' },
  ],
};

/** Revisions of the project, oldest first. */
export const revisions = [
  { id: 841, sequence: 1, name: 'Permit drawings' },
  { id: 842, sequence: 2, name: 'Changed bathrooms' },
] as const;

/** Returns the name of the line style in the data of a new element, or undefined for the default style. */
export function lineStyleIn(document: Document, data: Readonly<Record<string, unknown>>): string | undefined {
  const name = textOf(recordOf(data.line_style).name);
  if (name === '') return undefined;
  if (lookUp(document, 'line_styles', null).some((style) => style.name === name)) return name;
  throw new Refusal(422, 'not_found', `There is no line style "${name}"`);
}

/** Returns lists of a project whose items aren't elements of the model. */
export function lookUp(document: Document, what: unknown, category: unknown): readonly Item[] {
  switch (what) {
    case 'phases':
      return [
        { id: 1, name: 'Existing' },
        { id: 2, name: 'New Construction' },
      ];
    case 'worksets':
      return document.isWorkshared
        ? [
            { id: 1, name: 'Workset1' },
            { id: 2, name: 'Shared Levels and Grids' },
          ]
        : [];
    case 'line_styles':
      return ['Thin Lines', 'Medium Lines', 'Wide Lines'].map((name, index) => ({ id: 821 + index, name }));
    case 'systems':
      return category === 'pipe' ? systems.OST_PipeCurves : systems.OST_DuctCurves;
    default:
      throw new Refusal(422, 'not_found', `There is nothing to look up under "${String(what)}"`);
  }
}
