import {
  IFCFACEBASEDSURFACEMODEL,
  IFCMATERIAL,
  IFCMATERIALDEFINITIONREPRESENTATION,
  IFCRELASSOCIATESMATERIAL,
  IFCSHELLBASEDSURFACEMODEL,
  IFCSTYLEDITEM,
  IFCSURFACESTYLE,
} from 'web-ifc';
import type { Colour } from '../records';
import { type IfcLine, type IfcLines, numberOf, refsOf, textOf } from './IfcLines';

/** Names of the surface styles that a file assigns to its geometry. */
export interface IfcStyleIndex {
  /** Style names keyed by representation item. */
  readonly byItem: ReadonlyMap<number, string>;
  /** Style names of the materials of each product. */
  readonly byProduct: ReadonlyMap<number, readonly string[]>;
  readonly colours: ReadonlyMap<string, Colour>;
}

/** Maximum number of assignments between a styled item and its style. Older files contain them. */
const ASSIGNMENT_LEVELS = 2;
const MATERIAL_LEVELS = 4;
const SAME_COLOUR = 0.02;

const SURFACE_MODELS = [IFCSHELLBASEDSURFACEMODEL, IFCFACEBASEDSURFACEMODEL];

/** Attributes that lead from a set of materials to the single materials. */
const MATERIAL_PARTS = [
  'ForLayerSet',
  'ForProfileSet',
  'Material',
  'MaterialLayers',
  'Materials',
  'MaterialProfiles',
  'MaterialConstituents',
];

export function readIfcStyles(lines: IfcLines): IfcStyleIndex {
  const byItem = new Map<number, string>();
  const byProduct = new Map<number, readonly string[]>();
  const colours = new Map<string, Colour>();
  const known = new Map<number, string | undefined>();

  const styleOf = (id: number, levels = ASSIGNMENT_LEVELS): string | undefined => {
    if (known.has(id)) return known.get(id);
    const line = lines.read(id);
    let name: string | undefined;
    if (line?.type === IFCSURFACESTYLE) {
      name = textOf(line.Name);
      const colour = name && !colours.has(name) ? colourOf(lines, refsOf(line.Styles)) : undefined;
      if (name && colour) colours.set(name, colour);
    } else if (levels > 0) {
      name = firstOf(refsOf(line?.Styles), (style) => styleOf(style, levels - 1));
    }
    known.set(id, name);
    return name;
  };
  const styleOfItem = (item: IfcLine | undefined) => firstOf(refsOf(item?.Styles), (style) => styleOf(style));

  const surfaceModels = new Set(SURFACE_MODELS.flatMap((type) => lines.idsOf(type)));
  for (const id of lines.idsOf(IFCSTYLEDITEM)) {
    const line = lines.read(id);
    const [item] = refsOf(line?.Item);
    const style = item && styleOfItem(line);
    if (!item || !style) continue;
    byItem.set(item, style);
    // The reader returns the geometry of such a model by its shells, so they get the style too.
    if (!surfaceModels.has(item)) continue;
    const model = lines.read(item);
    for (const shell of refsOf(model?.SbsmBoundary ?? model?.FbsmFaces)) {
      if (!byItem.has(shell)) byItem.set(shell, style);
    }
  }

  const byMaterial = new Map<number, string>();
  for (const id of lines.idsOf(IFCMATERIALDEFINITIONREPRESENTATION)) {
    const line = lines.read(id);
    const [material] = refsOf(line?.RepresentedMaterial);
    const items = refsOf(line?.Representations).flatMap((look) => refsOf(lines.read(look)?.Items));
    const style = firstOf(items, (item) => styleOfItem(lines.read(item)));
    if (material && style) byMaterial.set(material, style);
  }
  if (byMaterial.size === 0) return { byItem, byProduct, colours };

  const stylesOf = (id: number, levels = MATERIAL_LEVELS): readonly string[] => {
    const line = lines.read(id);
    if (line?.type === IFCMATERIAL) return [byMaterial.get(id) ?? []].flat();
    if (levels === 0) return [];
    const parts = MATERIAL_PARTS.flatMap((key) => refsOf(line?.[key]));
    return parts.flatMap((part) => stylesOf(part, levels - 1));
  };
  for (const id of lines.idsOf(IFCRELASSOCIATESMATERIAL)) {
    const line = lines.read(id);
    const styles = [...new Set(refsOf(line?.RelatingMaterial).flatMap((material) => stylesOf(material)))];
    if (styles.length === 0) continue;
    for (const product of refsOf(line?.RelatedObjects)) byProduct.set(product, styles);
  }
  return { byItem, byProduct, colours };
}

function firstOf<Result>(
  ids: readonly number[],
  find: (id: number) => Result | undefined,
): Result | undefined {
  for (const id of ids) {
    const found = find(id);
    if (found) return found;
  }
  return undefined;
}

function colourOf(lines: IfcLines, shadings: readonly number[]): Colour | undefined {
  return firstOf(shadings, (id) => {
    const shading = lines.read(id);
    const [colour] = refsOf(shading?.SurfaceColour);
    const line = colour && lines.read(colour);
    if (!line) return undefined;
    const part = (name: string) => numberOf(line[name]) ?? 0;
    return [part('Red'), part('Green'), part('Blue'), 1 - (numberOf(shading?.Transparency) ?? 0)] as const;
  });
}

/**
 * Returns the style of a geometry. The reader only reports its colour, so a style from the product's
 * materials is found by comparing colours.
 */
export function styleForGeometry(
  { byItem, byProduct, colours }: IfcStyleIndex,
  product: number,
  item: number,
  colour: Colour,
): string | undefined {
  const own = byItem.get(item);
  if (own) return own;
  const styles = byProduct.get(product) ?? [];
  const coloured = styles.flatMap((style) => {
    const other = colours.get(style);
    return other ? [{ style, distance: distanceOf(colour, other) }] : [];
  });
  if (coloured.length === 0) return styles.length === 1 ? styles[0] : undefined;
  const nearest = coloured.reduce((best, one) => (one.distance < best.distance ? one : best));
  return nearest.distance < SAME_COLOUR ? nearest.style : undefined;
}

function distanceOf(a: Colour, b: Colour): number {
  return a.reduce((sum, value, at) => sum + Math.abs(value - (b[at] ?? 0)), 0);
}
