import type { PlanAttributes, PlanStory, Rgb } from '../../../shared/cad/plan';
import type { PlanStyleMaps } from '../planTypes';
import { BLACK } from './styles';

type StyledDocument = Pick<
  PlanAttributes,
  'pens' | 'fills' | 'materials' | 'composites' | 'zoneCategories' | 'layers'
> &
  Partial<Pick<PlanAttributes, 'lineTypes'>> & { readonly stories: readonly PlanStory[] };

const ZONE_COLOR: Rgb = [0.86, 0.9, 0.96];

const cache = new WeakMap<
  StyledDocument['pens'],
  { readonly of: StyledDocument; readonly maps: PlanStyleMaps }
>();

/**
 * Returns the style maps of a document. A patched document keeps its attribute lists and gets the same maps,
 * so that cached drawings stay valid.
 */
export function planStyleMaps(document: StyledDocument): PlanStyleMaps {
  const last = cache.get(document.pens);
  if (last && haveSameStyles(last.of, document)) return last.maps;
  const { pens, fills, materials, composites, zoneCategories, lineTypes, layers, stories } = document;
  const maps = makeMaps(document);
  // Copied without the elements, which would otherwise stay in memory.
  const of = { pens, fills, materials, composites, zoneCategories, lineTypes, layers, stories };
  cache.set(pens, { of, maps });
  return maps;
}

function haveSameStyles(a: StyledDocument, b: StyledDocument): boolean {
  return (
    a.fills === b.fills &&
    a.materials === b.materials &&
    a.composites === b.composites &&
    a.zoneCategories === b.zoneCategories &&
    a.lineTypes === b.lineTypes &&
    a.layers === b.layers &&
    a.stories === b.stories
  );
}

function makeMaps(document: StyledDocument): PlanStyleMaps {
  const pens = new Map(document.pens.map((pen) => [pen.index, pen]));
  const fills = new Map(document.fills.map((fill) => [fill.guid, fill]));
  const materials = new Map(document.materials.map((material) => [material.guid, material]));
  const zoneCategories = new Map(document.zoneCategories.map((category) => [category.guid, category]));
  const composites = new Map(
    document.composites.map(({ guid, skins }) => [
      guid,
      { skins: skins.filter(({ thickness }) => thickness > 0) },
    ]),
  );
  const dashed = new Map(
    (document.lineTypes ?? [])
      .filter(({ kind, dash }) => kind === 'Dashed' && dash.some((length) => length > 0))
      .map((lineType) => [lineType.guid.toUpperCase(), lineType]),
  );
  return {
    penColor: (pen, fallback = BLACK) => (pen === undefined ? undefined : pens.get(pen)?.color) ?? fallback,
    penWeight: (pen, fallback = 0.13) => {
      const weight = pen === undefined ? 0 : (pens.get(pen)?.weight ?? 0);
      return weight > 0 ? weight : fallback;
    },
    fills,
    materialFill: (guid) => {
      const material = guid === undefined ? undefined : materials.get(guid);
      if (!material) return null;
      return { fill: fills.get(material.cutFill ?? '') ?? null, pen: material.cutFillPen };
    },
    composite: (guid) => (guid === undefined ? null : (composites.get(guid) ?? null)),
    zoneColor: (category) => zoneCategories.get(category ?? '')?.color ?? ZONE_COLOR,
    lineDash: (guid, mmToMetres) => {
      const lineType = guid === undefined ? undefined : dashed.get(guid.toUpperCase());
      if (!lineType || lineType.scaleWithPlan) return lineType?.dash;
      return lineType.dash.map((length) => length * mmToMetres);
    },
    hiddenLayers: new Set(document.layers.filter(({ hidden }) => hidden).map(({ index }) => index)),
    storyByIndex: new Map(document.stories.map((story) => [story.index, story])),
  };
}
