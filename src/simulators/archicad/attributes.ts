import { surfaces } from '../house/surfaces';
import { type Fields, guidFor } from './values';

/**
 * An attribute with all fields that any command returns. The commands of the add-on and of Archicad itself
 * read the same table.
 */
export interface Attribute {
  readonly guid: string;
  readonly index: number;
  readonly name: string;
  readonly fields: Fields;
}

export type AttributeTable = ReadonlyMap<string, readonly Attribute[]>;

export const attributeGuid = (type: string, name: string): string => guidFor(`attribute ${type} ${name}`);

const idOf = (type: string, name: string) => ({ guid: attributeGuid(type, name) });

/** Pen indexes, keyed by purpose. */
export const PENS = {
  cut: 1,
  contour: 2,
  thin: 3,
  light: 4,
  hatch: 5,
  text: 6,
  dimension: 7,
  plot: 8,
  furniture: 9,
  green: 10,
  wood: 11,
  grid: 12,
  paper: 19,
} as const;

export type PenName = keyof typeof PENS;

const pen = (name: PenName, weight: number, red: number, green: number, blue: number) => ({
  pen: { index: PENS[name], color: { red, green, blue }, weight, description: name },
});

const pens = [
  pen('cut', 0.35, 0, 0, 0),
  pen('contour', 0.18, 0.12, 0.12, 0.14),
  pen('thin', 0.13, 0.35, 0.37, 0.4),
  pen('light', 0.1, 0.68, 0.68, 0.66),
  pen('hatch', 0.1, 0.45, 0.45, 0.47),
  pen('text', 0.18, 0.1, 0.1, 0.12),
  pen('dimension', 0.13, 0.25, 0.3, 0.38),
  pen('plot', 0.25, 0.75, 0.32, 0.22),
  pen('furniture', 0.13, 0.42, 0.42, 0.45),
  pen('green', 0.13, 0.35, 0.55, 0.35),
  pen('wood', 0.1, 0.86, 0.79, 0.7),
  pen('grid', 0.13, 0.3, 0.45, 0.65),
  pen('paper', 0.1, 1, 1, 1),
];

const fill = (subType: string, bitPattern: string, percent?: number): Fields => ({
  subType,
  bitPattern,
  pattern: bitPattern,
  ...(percent !== undefined && { percent }),
  useForWalls: true,
  useForDraft: true,
  useForCover: true,
});

const material = (id: string, cutFill: string, cutFillPenIndex: number = PENS.hatch): Fields => ({
  id,
  manufacturer: '',
  description: '',
  density: 0,
  cutFillId: idOf('Fill', cutFill),
  cutFillPenIndex,
  cutFillBackgroundPenIndex: PENS.paper,
  connPriority: 500,
});

/** Returns a composite. Its skins are listed from the outside to the inside, or from top to bottom. */
function composite(
  useWith: readonly string[],
  skins: readonly (readonly [string, number, boolean?])[],
): Fields {
  return {
    useWith,
    totalThickness: Number(skins.reduce((sum, [, thickness]) => sum + thickness, 0).toFixed(4)),
    compositeSkins: skins.map(([name, thickness, isCore = false]) => ({
      compositeSkin: {
        type: isCore ? 'Core' : 'Finish',
        buildingMaterialId: idOf('BuildingMaterial', name),
        thickness,
        isCore,
        framePen: PENS.contour,
      },
    })),
  };
}

function surface(name: keyof typeof surfaces): Fields {
  const { red, green, blue, transparency } = surfaces[name];
  return { materialType: 'Matte', surfaceColor: { red, green, blue }, transparency: transparency * 100 };
}

/**
 * Adds a texture from the library to a surface. `size` is the width and height of one repetition in metres.
 */
const pictured = (surface: Fields, name: string, size: number, more: Fields = {}): Fields => ({
  ...surface,
  texture: {
    name,
    xSize: size,
    ySize: size,
    rotationAngle: 0,
    mirrorX: false,
    mirrorY: false,
    useAlphaChannel: false,
    ...more,
  },
});

const layer = (isHidden = false): Fields => ({
  isHidden,
  isLocked: false,
  isWireframe: false,
  intersectionGroupNr: 1,
});

const line = (lineType: string, ...dashes: readonly (readonly [number, number])[]): Fields => ({
  lineType,
  dashItems: dashes.map(([dash, gap]) => ({ dash, gap })),
  scaleWithPlan: false,
});

const category = (categoryCode: string, red: number, green: number, blue: number): Fields => ({
  categoryCode,
  color: { red, green, blue },
});

const tables: Readonly<Record<string, Readonly<Record<string, Fields>>>> = {
  PenTable: { 'Model View': { pens, isActiveForModel: true }, Layout: { pens, isActiveForModel: false } },
  Fill: {
    Solid: fill('Solid', 'ffffffffffffffff', 100),
    Empty: fill('Empty', '0000000000000000', 0),
    Masonry: fill('Vector', '1122448811224488'),
    Insulation: fill('Vector', '8142241818244281'),
    Concrete: fill('Vector', '8000100040000200'),
    Wood: fill('Vector', '000000ff000000ff'),
    Paving: fill('Vector', 'ff808080ff080808'),
    Tiles: fill('Vector', 'ff00000000000000'),
    Decking: fill('Vector', '1010101010101010'),
  },
  BuildingMaterial: {
    Brick: material('MAT-01', 'Masonry'),
    'Mineral Wool': material('MAT-02', 'Insulation'),
    Plaster: material('MAT-03', 'Empty'),
    'Reinforced Concrete': material('MAT-04', 'Concrete'),
    Timber: material('MAT-05', 'Wood', PENS.wood),
    Gypsum: material('MAT-06', 'Empty'),
    'Roof Tiles': material('MAT-07', 'Tiles', PENS.light),
  },
  Composite: {
    'Outer Wall 36.5': composite(
      ['Wall'],
      [
        ['Plaster', 0.015],
        ['Mineral Wool', 0.16],
        ['Brick', 0.175, true],
        ['Plaster', 0.015],
      ],
    ),
    'Floor 25': composite(
      ['Slab'],
      [
        ['Timber', 0.02],
        ['Mineral Wool', 0.05],
        ['Reinforced Concrete', 0.18, true],
      ],
    ),
    'Roof 28': composite(
      ['Roof', 'Shell'],
      [
        ['Roof Tiles', 0.24, true],
        ['Gypsum', 0.04],
      ],
    ),
  },
  Line: {
    'Solid Line': line('Solid'),
    Dashed: line('Dashed', [2, 1]),
    Boundary: line('Dashed', [6, 1.5], [1, 1.5]),
    Hidden: line('Dashed', [1, 1]),
  },
  Profile: { 'Steel I 200': { width: 0.1, height: 0.2 }, 'Timber 16 x 24': { width: 0.16, height: 0.24 } },
  Surface: {
    'White Render': surface('White Render'),
    Brick: pictured(surface('Brick'), 'Brick Wall', 0.5),
    Oak: pictured(surface('Oak'), 'oak planks.png', 0.8),
    'Clay Tiles': pictured(surface('Clay Tiles'), 'Roof Tiles', 1, { rotationAngle: 90 }),
    Concrete: surface('Concrete'),
    Glass: surface('Glass'),
    Leaves: pictured(surface('Leaves'), 'Leaves', 0.4, {
      useAlphaChannel: true,
      alphaChannelChangesTransparency: true,
    }),
    White: surface('White'),
    Textile: pictured(surface('Textile'), 'Woven', 0.1, {
      useAlphaChannel: true,
      alphaChannelChangesSurfaceColor: true,
    }),
    Steel: surface('Steel'),
  },
  Layer: {
    'Structure - Walls': layer(),
    'Interior - Partitions': layer(),
    'Structure - Slabs': layer(),
    'Structure - Roof': layer(),
    'Interior - Furniture': layer(),
    Zones: layer(),
    Dimensions: layer(),
    Drafting: layer(),
    Site: layer(),
    'Office Notes': layer(true),
  },
  ZoneCategory: {
    Living: category('01', 0.98, 0.95, 0.87),
    Sleeping: category('02', 0.9, 0.94, 0.98),
    Wet: category('03', 0.88, 0.95, 0.95),
    Circulation: category('04', 0.95, 0.95, 0.94),
  },
  LayerCombination: { 'All Layers': {}, Architecture: {}, Structure: {} },
};

export function seedAttributes(): AttributeTable {
  return new Map(
    Object.entries(tables).map(([type, named]) => [
      type,
      Object.entries(named).map(([name, fields], index) => ({
        guid: attributeGuid(type, name),
        index: index + 1,
        name,
        fields,
      })),
    ]),
  );
}

export const layerIndex = (name: string): number => Object.keys(tables.Layer ?? {}).indexOf(name) + 1;
