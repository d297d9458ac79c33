import { DoubleSide, type Material, MeshBasicMaterial, MeshStandardMaterial } from 'three';
import type { LegendEntry, LookStyle } from '../../../shared/records/look';
import { BEHIND_LINES } from '../../models/elements/materials';
import type { SceneElement } from '../../models/elements/SceneElement';
import { FOCUS, OTHER_TYPES, typeColours } from '../shot/typeColours';
import type { LookModel } from './LookModel';
import type { Studio } from './Studio';
import type { ShotSelection } from './selection';

const CAP = '#4f5561';
const WIRE = '#2b2f3a';
const GHOST = '#8d96a6';

/** Shapes drawn in the same material, or each in its own. */
export interface Layer {
  readonly shapes: readonly SceneElement[];
  readonly material?: Material;
  /** Whether the shapes are transparent, so that elements behind them count as visible. */
  readonly isGhost?: boolean;
}

/** The elements of a shot, styled for drawing. */
export interface StyledShot {
  readonly layers: readonly Layer[];
  readonly legend: readonly LegendEntry[];
  readonly capColourOf: (index: number) => string;
}

export function styleShot(
  { elements }: LookModel,
  style: LookStyle,
  { focus, shown, rest }: ShotSelection,
  studio: Studio,
): StyledShot {
  const shapesOf = (indexes: readonly number[]) => indexes.flatMap((index) => elements[index]?.shape ?? []);
  const plain = shown.filter((index) => !focus.has(index));
  const others = [...shapesOf(plain), ...rest];
  const focused: Layer = {
    shapes: shapesOf([...focus]),
    material: studio.material('focus', () => litMaterial(FOCUS, '#5a1e00')),
  };
  const styled = (other: Layer): StyledShot => ({
    layers: [other, focused],
    legend: [],
    capColourOf: (index) => (focus.has(index) ? FOCUS : CAP),
  });

  switch (style) {
    case 'shaded':
      return styled({ shapes: others });
    case 'wireframe':
      return styled({
        shapes: others,
        material: studio.material('wire', () => new MeshBasicMaterial({ color: WIRE, wireframe: true })),
      });
    case 'xray': {
      const opacity = focus.size > 0 ? 0.1 : 0.22;
      const material = studio.material(`ghost ${opacity}`, () => ghostMaterial(opacity));
      return styled({ shapes: others, material, isGhost: focus.size > 0 });
    }
    case 'by_type': {
      const { colourOf, legend } = typeColours(shown.flatMap((index) => elements[index] ?? []));
      const byColour = new Map<string, SceneElement[]>([[OTHER_TYPES, [...rest]]]);
      for (const index of plain) {
        const element = elements[index];
        if (!element?.shape) continue;
        const colour = colourOf(element.type);
        const shapes = byColour.get(colour) ?? [];
        byColour.set(colour, shapes);
        shapes.push(element.shape);
      }
      return {
        layers: [
          ...[...byColour].map(([colour, shapes]) => ({
            shapes,
            material: studio.material(colour, () => typeMaterial(colour)),
          })),
          focused,
        ],
        legend: focus.size > 0 ? [...legend, { type: 'in focus', color: FOCUS }] : legend,
        capColourOf: (index) => (focus.has(index) ? FOCUS : colourOf(elements[index]?.type)),
      };
    }
  }
}

/** Adds some emission, so that the lit colour still matches the legend. */
const typeMaterial = (color: string) => litMaterial(color, color, 0.45);

function litMaterial(color: string, emissive: string, emissiveIntensity = 1): Material {
  return new MeshStandardMaterial({
    ...BEHIND_LINES,
    color,
    emissive,
    emissiveIntensity,
    side: DoubleSide,
    roughness: 1,
  });
}

function ghostMaterial(opacity: number): Material {
  return new MeshStandardMaterial({
    color: GHOST,
    side: DoubleSide,
    roughness: 1,
    transparent: true,
    opacity,
    depthWrite: false,
  });
}
