import type { PlanComposite, PlanElement } from '../../../shared/cad/plan';
import { numberOr } from '../../../shared/read';
import type { IndexBatch } from '../../modelIndex/batch';
import type { Fields } from './ArchicadCommandSession';
import type { Quantities, SkinQuantity } from './parameters';
import { catalogueId } from './values';

export type IndexMaterial = NonNullable<IndexBatch['materials']>[number];

/** Types of elements whose volume divided by their thickness is the area of their face. */
const PLATES: ReadonlySet<string> = new Set(['Wall', 'Slab', 'Roof', 'Shell']);

/**
 * Returns the area of one face of a wall, slab, roof or shell, without its openings. Null for other elements, and if
 * the area is unknown.
 */
export function faceArea(
  { type, profile }: PlanElement,
  details: Fields,
  composite: PlanComposite | undefined,
  volume: number | null,
  skins: readonly SkinQuantity[] = [],
): number | null {
  if (!PLATES.has(type)) return null;
  const { begThickness, endThickness, thickness } = details;
  const begin = numberOr(begThickness, 0);
  const own = type === 'Wall' ? (begin + numberOr(endThickness, begin)) / 2 : numberOr(thickness, 0);
  const total = composite ? skinsThickness(composite) : own;
  const average = volume !== null && total > 0 ? volume / total : 0;
  // The thickness of a complex profile is that of its widest part, so the division gives too small an area.
  const parts = profile ? skins.map(({ area }) => area ?? 0) : [];
  return Math.max(average, ...parts) || null;
}

const skinsThickness = ({ skins }: PlanComposite): number =>
  skins.reduce((sum, { thickness }) => sum + thickness, 0);

export interface Built {
  readonly quantities: Quantities;
  readonly composite?: PlanComposite;
  /** Building material of an element that has only one. */
  readonly material: unknown;
  /** Area of the face, or null for elements without one. */
  readonly area: number | null;
  readonly volume: number | null;
}

/**
 * Returns how much of each building material an element has. If the add-on doesn't report the skins of a composite,
 * the volume of the element is divided among them by their thickness.
 */
export function materialRows(
  id: string,
  { quantities, composite, material, area, volume }: Built,
): readonly IndexMaterial[] {
  const total = composite ? skinsThickness(composite) : 0;
  const skins =
    quantities.skins.length > 0 || !composite || !total || volume === null
      ? quantities.skins
      : composite.skins.map((skin) => ({
          material: skin.material,
          area,
          volume: (volume * skin.thickness) / total,
        }));
  if (skins.length === 0) {
    const own = catalogueId('mat', material);
    return own ? [[id, own, area, volume]] : [];
  }
  const sums = new Map<string, { readonly area: number | null; readonly volume: number | null }>();
  for (const skin of skins) {
    const before = sums.get(skin.material) ?? { area: 0, volume: 0 };
    sums.set(skin.material, {
      area: sumOf(before.area, skin.area),
      volume: sumOf(before.volume, skin.volume),
    });
  }
  return [...sums].map(([guid, sum]) => [id, `mat:${guid}`, sum.area, sum.volume]);
}

/** Returns null if one of the amounts is unknown. */
const sumOf = (a: number | null, b: number | null): number | null =>
  a === null || b === null ? null : a + b;
