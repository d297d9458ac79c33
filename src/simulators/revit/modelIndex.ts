import { courseLength } from '../geometry/curves';
import { type Document, placedElements } from './Document';
import { categories, type Element, type ElementType } from './elements';
import { parametersOf } from './parameters';
import { areaOf } from './planRecords';
import { boxOf, outlineOf } from './shapes';

type Fields = Readonly<Record<string, unknown>>;

const idText = (id: number | null): string | null => (id === null ? null : String(id));

export const versionOf = ({ version }: Element): string => String(version);

function entityOf(document: Document, element: Element): Fields {
  const { id, uniqueId, category, name, type, level, host, view, shape } = element;
  const kinds: Partial<Record<Element['shape']['kind'], string>> = {
    level: 'level',
    view: 'view',
    grid: 'grid',
    room: 'room',
    text: 'annotation',
    tag: 'annotation',
    dimension: 'annotation',
    spot: 'annotation',
  };
  return {
    id: String(id),
    unique_id: uniqueId,
    kind: kinds[shape.kind] ?? 'element',
    category,
    class: categories[category].class,
    name: name || document.typeOf(element)?.name,
    type: idText(type),
    level: idText(level),
    parent: idText(host),
    owner_view: idText(view),
    version: versionOf(element),
  };
}

/** Ids of the materials. All elements have higher ones. */
const materials = { Plaster: 101, Brick: 102, Gypsum: 103, Concrete: 104, Timber: 105, 'Clay Tiles': 106 };

type MaterialName = keyof typeof materials;

const structures: readonly (readonly [typeName: RegExp, material: MaterialName])[] = [
  [/Brick/, 'Brick'],
  [/Concrete/, 'Concrete'],
  [/Deck/, 'Timber'],
  [/Tiles|Roof/, 'Clay Tiles'],
];

interface Layer {
  readonly role: 'Finish' | 'Structure';
  readonly material: MaterialName;
  readonly width: number;
}

/** Returns the layers of a wall, floor, ceiling or roof. All walls are plastered on one side. */
function layersOf({ category, name }: ElementType, thickness: number): readonly Layer[] {
  const material = structures.find(([pattern]) => pattern.test(name))?.[1] ?? 'Gypsum';
  const plaster = category === 'OST_Walls' ? 0.015 : 0;
  return [
    ...(plaster > 0 ? [{ role: 'Finish', material: 'Plaster', width: plaster } as const] : []),
    { role: 'Structure', material, width: thickness - plaster },
  ];
}

/** Returns the area and the thickness of elements that have a face. Openings aren't cut out. */
function faceOf({ shape }: Element): { readonly area: number; readonly thickness: number } | null {
  switch (shape.kind) {
    case 'wall':
      return { area: courseLength(shape) * shape.height, thickness: shape.left + shape.right };
    case 'plate': {
      const holes = shape.holes.reduce((sum, hole) => sum + areaOf(hole), 0);
      return { area: areaOf(shape.outline) - holes, thickness: shape.thickness };
    }
    case 'roof':
      return { area: areaOf(shape.corners), thickness: shape.thickness };
    default:
      return null;
  }
}

function materialsOf(document: Document, element: Element): readonly (readonly unknown[])[] {
  const face = faceOf(element);
  const type = document.typeOf(element);
  if (!face || !type) return [];
  return layersOf(type, face.thickness).map(({ material, width }) => {
    return [String(element.id), String(materials[material]), face.area, face.area * width];
  });
}

/** Returns an index batch with all data of the elements, except the outlines of rooms. */
function elementsBatch(document: Document, elements: readonly Element[]): Fields {
  const keys = new Map<string, Fields>();
  const props = elements.flatMap((element) =>
    Object.entries(parametersOf(document, element)).map(([key, parameter]) => {
      const { name, group, storage, unit, value, display, read_only } = parameter;
      keys.set(key, { key, name, group, unit, storage });
      const ref = storage === 'ElementId' && value !== null ? String(value) : null;
      return [
        element.id.toString(),
        key,
        typeof value === 'number' ? value : null,
        display,
        ref,
        read_only ? 1 : 0,
      ];
    }),
  );
  return {
    domain: 'elements',
    subjects: elements.map(({ id }) => String(id)),
    entities: elements.map((element) => entityOf(document, element)),
    prop_keys: [...keys.values()],
    props,
    geometry: elements.flatMap((element) => geometryOf(document, element)),
    materials: elements.flatMap((element) => materialsOf(document, element)),
    relations: elements.flatMap(({ id, host }) =>
      host === null ? [] : [[String(id), 'hosted_by', String(host), null]],
    ),
  };
}

function geometryOf(document: Document, element: Element): readonly Fields[] {
  const box = boxOf(document, element);
  if (!box) return [];
  const { shape } = element;
  const face = faceOf(element);
  return [
    {
      id: String(element.id),
      bbox: [...box.min, ...box.max],
      loc: { kind: shape.kind === 'wall' || shape.kind === 'run' ? 'line' : 'point' },
      ...(shape.kind === 'wall' && { length: courseLength(shape) }),
      ...(shape.kind === 'room' && { area: areaOf(shape.outline) }),
      ...(face && { area: face.area, volume: face.area * face.thickness }),
      elevation: box.min[2],
    },
  ];
}

/** Returns an index batch with the outlines of rooms and the walls around them. */
function spatialBatch(document: Document, elements: readonly Element[]): Fields {
  const rooms = elements.filter(({ shape }) => shape.kind === 'room');
  const walls = placedElements(document).filter(({ shape }) => shape.kind === 'wall');
  return {
    domain: 'spatial',
    subjects: rooms.map(({ id }) => String(id)),
    shapes: rooms.map((room) => ({
      id: String(room.id),
      role: 'boundary',
      loop: 0,
      points: outlineOf(document, room).map(({ x, y }) => [x, y]),
    })),
    relations: rooms.flatMap((room) => {
      const box = boxOf(document, room);
      return walls
        .filter((wall) => {
          const other = wall.level === room.level ? boxOf(document, wall) : null;
          const near = (axis: 0 | 1) =>
            box &&
            other &&
            box.min[axis] <= other.max[axis] + 0.01 &&
            other.min[axis] <= box.max[axis] + 0.01;
          return near(0) && near(1);
        })
        .map((wall) => [String(room.id), 'bounded_by', String(wall.id), null]);
    }),
  };
}

const documentBatch = (document: Document): Fields => ({
  domain: 'document',
  subjects: ['document'],
  entities: [{ id: 'document', kind: 'document', class: 'Document', name: document.title }],
  meta: { units: 'm' },
});

/** Returns an index batch with levels, views and, if it is for the whole catalog, categories and materials. */
function catalogBatch(document: Document, elements: readonly Element[], isWhole: boolean): Fields {
  const named = [
    ...Object.entries(categories).map(([id, { name }]) => ({ id, kind: 'category', name })),
    ...Object.entries(materials).map(([name, id]) => {
      return { id: String(id), kind: 'material', class: 'Material', name };
    }),
  ];
  const others = isWhole ? named : [];
  return {
    domain: 'catalog',
    subjects: [...elements.map(({ id }) => String(id)), ...others.map(({ id }) => id)],
    entities: [...elements.map((element) => entityOf(document, element)), ...others],
  };
}

function typesBatch(document: Document, types = document.types): Fields {
  const keyed = (dim: string) => ({ key: `TYPE_${dim}`, name: dim.replace(/_m$/, ''), group: 'Dimensions' });
  const dims = types.flatMap((type) =>
    Object.entries(type.dims).map(([dim, value]) => ({ id: String(type.id), dim, value })),
  );
  const walls = types.filter(({ category }) => category === 'OST_Walls');
  return {
    domain: 'types',
    subjects: types.map(({ id }) => String(id)),
    entities: types.map(({ id, category, family, name }) => ({
      id: String(id),
      kind: 'type',
      category,
      name,
      extra: { family },
    })),
    prop_keys: [...new Set(dims.map(({ dim }) => dim))].map((dim) => ({
      ...keyed(dim),
      unit: 'm',
      storage: 'Double',
    })),
    props: dims.map(({ id, dim, value }) => [id, keyed(dim).key, value, String(value), null, 0]),
    layers: walls.flatMap((type) =>
      layersOf(type, type.dims.width_m ?? 0).map(({ role, material, width }, index) => {
        return [String(type.id), index, role, String(materials[material]), width];
      }),
    ),
  };
}

function healthBatch(document: Document): Fields {
  const ids = ['IW-01', 'IW-02'].flatMap((mark) => {
    const wall = placedElements(document).find(({ values }) => values.ALL_MODEL_MARK === mark);
    return wall ? [String(wall.id)] : [];
  });
  const text = 'Walls overlap. One of them may be ignored when Revit finds room boundaries.';
  return {
    domain: 'health',
    issues: ids.length === 2 ? [{ key: 'overlap', severity: 'warning', text, ids }] : [],
  };
}

const inCatalog = ({ shape }: Element): boolean => shape.kind === 'level' || shape.kind === 'view';
const catalogOf = (document: Document) => [...document.elements.values()].filter(inCatalog);
const isRoom = ({ shape }: Element): boolean => shape.kind === 'room';

interface Domain {
  /** Elements that are divided into pages. Domains without elements have a single page. */
  readonly items: (document: Document) => readonly Element[];
  readonly batch: (document: Document, items: readonly Element[]) => Fields;
}

export const indexDomains: Readonly<Record<string, Domain>> = {
  document: { items: () => [], batch: documentBatch },
  catalog: { items: () => [], batch: (document) => catalogBatch(document, catalogOf(document), true) },
  types: { items: () => [], batch: (document) => typesBatch(document) },
  elements: { items: placedElements, batch: elementsBatch },
  spatial: { items: (document) => placedElements(document).filter(isRoom), batch: spatialBatch },
  health: { items: () => [], batch: healthBatch },
};

/**
 * Returns the index batches for some elements. Existing elements are written again, each in its own domain,
 * and the others are deleted.
 */
export function batchesFor(document: Document, ids: readonly string[]): readonly Fields[] {
  const elements = ids.flatMap((id) => document.elements.get(Number(id)) ?? []);
  const placed = elements.filter((element) => !inCatalog(element));
  const types = document.types.filter(({ id }) => ids.includes(String(id)));
  const known = new Set([...elements, ...types].map(({ id }) => String(id)));
  const deleted = ids.filter((id) => !known.has(id));
  const catalog = elements.filter(inCatalog);
  return [
    { ...elementsBatch(document, placed), deleted },
    ...(placed.some(isRoom) ? [spatialBatch(document, placed)] : []),
    ...(types.length > 0 ? [typesBatch(document, types)] : []),
    ...(catalog.length > 0 ? [catalogBatch(document, catalog, false)] : []),
  ];
}
