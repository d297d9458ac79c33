import type { ArchicadOp, OpParameter } from '../../../../shared/cad/archicad/operations';
import type { PlanDocument } from '../../../../shared/cad/plan';
import { isRecord } from '../../../../shared/isRecord';
import type { EditSpec } from '../editorTypes';

type Ids = readonly string[];
type Fields = Readonly<Record<string, unknown>>;
type SpecOf<Type extends EditSpec['type']> = Extract<EditSpec, { type: Type }>;

/** Of each id its element type; none for an element that the plan does not have. */
export function elementTypesOf(plan: PlanDocument | null, ids: Ids): ReadonlyMap<string, string> {
  const asked = new Set(ids);
  const found = plan?.elements.filter(({ guid }) => asked.has(guid)) ?? [];
  return new Map(found.map(({ guid, type }) => [guid, type]));
}

/** What Archicad has to do for an edit; nothing where it concerns none of these elements. */
export function editOperations(
  spec: EditSpec,
  ids: Ids,
  types: ReadonlyMap<string, string>,
): readonly ArchicadOp[] {
  switch (spec.type) {
    case 'move':
      return [{ op: 'ac.move', ids, by: spec.by, ...copyOf(spec) }];
    case 'rotate':
      return [{ op: 'ac.rotate', ids, origin: spec.origin, angle: spec.angle, ...copyOf(spec) }];
    case 'mirror':
      return [{ op: 'ac.mirror', ids, axis: spec.axis, ...copyOf(spec) }];
    case 'multiply': {
      const { type, ...rest } = spec;
      return [{ op: 'ac.multiply', ids, ...rest }];
    }
    case 'delete':
    case 'group':
    case 'lock':
    case 'unlock':
    case 'reserve':
    case 'release':
      return [{ op: `ac.${spec.type}`, ids }];
    case 'header':
      return [{ op: 'ac.header', ids, set: spec.set }];
    case 'modify':
      return Object.entries(spec.fields).flatMap(([elementType, fields]) => {
        const ofType = ids.filter((id) => types.get(id) === elementType);
        const isEmpty = ofType.length === 0 || Object.keys(fields).length === 0;
        return isEmpty ? [] : [{ op: 'ac.modify' as const, elementType, ids: ofType, fields }];
      });
    case 'property':
      return [{ op: 'ac.property', ids, propertyId: spec.propertyId, value: spec.value }];
    case 'classification': {
      const { systemId, itemId } = spec;
      return [{ op: 'ac.classification', ids, systemId, ...(itemId !== undefined && { itemId }) }];
    }
    case 'category':
      return [{ op: 'ac.category', ids, type: spec.category, valueId: spec.valueId }];
    case 'gdl':
    case 'marker':
      return [{ op: `ac.${spec.type}`, ids, params: spec.params }];
    case 'libPart':
      return [{ op: 'ac.libPart', ids, libraryPart: spec.libraryPart }];
    case 'favorite': {
      const { favorite, keepFields } = spec;
      return [{ op: 'ac.favorite', ids, favorite, ...(keepFields && { keepFields }) }];
    }
    case 'ungroup':
      return [{ op: 'ac.ungroup', groupIds: spec.groupIds }];
    case 'nav.rename': {
      const { type, ...rest } = spec;
      return [{ op: 'ac.nav.rename', ...rest }];
    }
    case 'nav.delete':
      return [{ op: 'ac.nav.delete', itemIds: spec.itemIds }];
    case 'nav.clone':
      return [{ op: 'ac.nav.clone', itemId: spec.itemId, parentId: spec.parentId }];
    case 'batch':
      return spec.specs.flatMap((each) => editOperations(each, ids, types));
    case 'create': {
      const { kind, items, hostIds = [], then = [] } = spec;
      return [{ op: 'ac.create', kind, items, ...(hostIds.length > 0 && { hostIds }) }, ...then];
    }
    case 'geom':
      return [{ op: 'ac.geom', ids, ...spec.params }];
    case 'ops':
      return spec.ops;
  }
}

const copyOf = ({ copy }: { readonly copy?: boolean }) => (copy === undefined ? {} : { copy });

const TRANSFORMS = ['move', 'rotate', 'mirror', 'multiply'] as const;
type TransformSpec = SpecOf<(typeof TRANSFORMS)[number]>;

export function isTransformSpec(spec: EditSpec): spec is TransformSpec {
  return (TRANSFORMS as readonly string[]).includes(spec.type);
}

const WITHOUT_ELEMENTS: readonly EditSpec['type'][] = [
  'create',
  'ops',
  'ungroup',
  'nav.rename',
  'nav.delete',
  'nav.clone',
];

export function specNeedsElements(spec: EditSpec): boolean {
  return spec.type === 'batch' ? spec.specs.some(specNeedsElements) : !WITHOUT_ELEMENTS.includes(spec.type);
}

/** Changes the project rather than elements, so it never goes to a worksheet. */
export function isProjectLevelOp({ op }: ArchicadOp): boolean {
  return (
    /^ac\.(nav|attr|prop|class|option|favorites|worksheet)\./.test(op) ||
    ['ac.stories', 'ac.prefs', 'ac.projectNotes'].includes(op)
  );
}

/** Changes an opening in its wall: a wall that somebody else has changed meanwhile makes it stale. */
export function modifyOpForHost(
  elementType: string,
  ids: Ids,
  hostId: string,
  fields: Fields,
): ArchicadOp<'ac.modify'> {
  return { op: 'ac.modify', elementType, ids, fields, hostIds: [hostId] };
}

export interface ReshapedOpening {
  readonly id: string;
  readonly elementType: string;
  readonly centerOffset: number;
}

/** Gives a wall another shape; `openings` tell where its doors and windows stand then. */
export function wallReshapeSpec(
  wallId: string,
  fields: Fields,
  openings: readonly ReshapedOpening[],
  label: string,
): EditSpec {
  return {
    type: 'ops',
    label,
    ops: [
      { op: 'ac.geom', ids: [wallId], command: 'setGeometry', fields },
      ...openings.map(({ id, elementType, centerOffset }) =>
        modifyOpForHost(elementType, [id], wallId, { centerOffset }),
      ),
    ],
  };
}

export const emptyBatchSpec = (): EditSpec => ({ type: 'batch', specs: [] });

/** Records of both become one; everything else is the later one's. */
export function mergeFieldSets(a: Fields, b: Fields): Fields {
  const merged: Record<string, unknown> = { ...a };
  for (const [key, value] of Object.entries(b)) {
    const before = merged[key];
    merged[key] = isRecord(before) && isRecord(value) ? { ...before, ...value } : value;
  }
  return merged;
}

/** Makes few edits of many that set fields; where two set the same, the later one holds. */
export function mergeEditSpecs(specs: readonly EditSpec[]): readonly EditSpec[] {
  const merged: EditSpec[] = [];
  for (const spec of specs) {
    const at = MERGING.includes(spec.type) ? merged.findIndex(({ type }) => type === spec.type) : -1;
    const before = merged[at];
    if (before) merged[at] = mergedSpec(before, spec);
    else merged.push(spec);
  }
  return merged;
}

const MERGING: readonly EditSpec['type'][] = ['header', 'modify', 'gdl', 'marker'];

function mergedSpec(a: EditSpec, b: EditSpec): EditSpec {
  if (a.type === 'header' && b.type === 'header') return { type: 'header', set: { ...a.set, ...b.set } };
  if (a.type === 'modify' && b.type === 'modify') {
    const fields: Record<string, Fields> = { ...a.fields };
    for (const [type, set] of Object.entries(b.fields)) {
      fields[type] = mergeFieldSets(fields[type] ?? {}, set);
    }
    return { type: 'modify', fields };
  }
  if ((a.type === 'gdl' || a.type === 'marker') && a.type === b.type) {
    const params = new Map<string, OpParameter>();
    for (const param of [...a.params, ...b.params]) {
      params.delete(param.name);
      params.set(param.name, param);
    }
    return { type: a.type, params: [...params.values()] };
  }
  return b;
}
