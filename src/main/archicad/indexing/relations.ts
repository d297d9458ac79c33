import { namedGuidOf } from '../../../shared/cad/archicad/guids';
import { roundTo } from '../../../shared/geometry/roundTo';
import { fieldsOf, numberOr, recordsOf } from '../../../shared/read';
import type { IndexBatch } from '../../modelIndex/batch';
import { elementsOf } from '../bridge';
import { type ArchicadCommandSession, askAbout, byElement, type Fields } from './ArchicadCommandSession';
import { humanizeKey } from './values';

export type RelationRow = NonNullable<IndexBatch['relations']>[number];

export const JOINED_TYPES: ReadonlySet<string> = new Set([
  'Wall',
  'Beam',
  'BeamSegment',
  'Door',
  'Window',
  'Skylight',
  'CurtainWallPanel',
  'Roof',
  'Shell',
]);
export const TYPES_WITH_PARTS: ReadonlySet<string> = new Set([
  'CurtainWall',
  'Stair',
  'Railing',
  'Beam',
  'Column',
]);

/** Lists of connected elements in Archicad's response, each with the position of the connection. */
const JOINTS = [
  ['connectedToBeginPoint', 'begin'],
  ['connectedToEndPoint', 'end'],
  ['connectedWithReferenceLineToEndPoints', 'line'],
  ['connectedToReferenceLine', 'to_line'],
  ['crossingReferenceLine', 'crossing'],
] as const;

/** Returns the elements that are joined, the rooms that a door connects, and the rooms below a roof. */
export async function readElementRelations(
  io: ArchicadCommandSession,
  ids: readonly string[],
): Promise<readonly RelationRow[]> {
  return rowsOf(await askAbout(io, 'GetRelationsOfElements', ids, relationsOf));
}

const rowsOf = (byId: ReadonlyMap<string, readonly RelationRow[]>): readonly RelationRow[] =>
  [...byId.values()].flat();

function relationsOf(entry: Fields, id: string): readonly RelationRow[] {
  const { wallRelations, beamRelations, openingRelations, roofRelations, shellRelations } = entry;
  const { fromRoom, toRoom } = fieldsOf(openingRelations);
  const from = namedGuidOf(fromRoom);
  const to = namedGuidOf(toRoom);
  return [
    ...jointsOf(wallRelations).map(([other, data]): RelationRow => [id, 'wall_join', other, data]),
    ...jointsOf(beamRelations).map(
      ([other, data]): RelationRow => [id, 'joined_with', other, { kind: 'beam_join', ...data }],
    ),
    ...(from ? [[id, 'from_room', from, null] as const] : []),
    ...(to ? [[id, 'to_room', to, null] as const] : []),
    ...[roofRelations, shellRelations]
      .flatMap((relations) => recordsOf(fieldsOf(relations).connectedRooms))
      .flatMap((room) => namedGuidOf(room) ?? [])
      .map((room): RelationRow => [id, 'other', room, { rel: 'connected_zone' }]),
  ];
}

function jointsOf(relations: unknown): readonly (readonly [other: string, data: Fields])[] {
  return JOINTS.flatMap(([list, at]) =>
    recordsOf(fieldsOf(relations)[list]).flatMap((joint) => {
      const other = namedGuidOf(joint);
      const isBegin = joint.connectedWithBeginPoint;
      const otherAt = typeof isBegin === 'boolean' ? (isBegin ? 'begin' : 'end') : null;
      return other ? [[other, { at, other_at: otherAt }] as const] : [];
    }),
  );
}

/** Returns the parts of elements, such as the panels of a curtain wall. */
export async function readSubelements(
  io: ArchicadCommandSession,
  ids: readonly string[],
): Promise<readonly RelationRow[]> {
  const partsOf = (entry: Fields, id: string): readonly RelationRow[] =>
    Object.entries(entry).flatMap(([field, list]) => {
      const part = humanizeKey(
        field.replace(/^(cWall|stair|railing|beam|column)(?=[A-Z])/, ''),
      ).toLowerCase();
      return recordsOf(list)
        .flatMap((member) => namedGuidOf(member) ?? [])
        .filter((member) => member !== id)
        .map((member): RelationRow => [id, 'has_part', member, { part }]);
    });
  return rowsOf(await askAbout(io, 'GetSubelementsOfHierarchicalElements', ids, partsOf));
}

/** Returns the elements that bound each zone, and the zones on their other side. */
export async function readZoneBoundaries(
  io: ArchicadCommandSession,
  zones: readonly string[],
): Promise<readonly RelationRow[]> {
  if (zones.length === 0) return [];
  const answer = await io.tryTapir('GetZoneBoundaries', { zones: elementsOf(zones) });
  return rowsOf(byElement(zones, answer, ({ boundaries }, zone) => boundariesOf(zone, boundaries)));
}

function boundariesOf(zone: string, list: unknown): readonly RelationRow[] {
  const bounds = new Map<string, { area: number; external: boolean; readonly neighbours: Set<string> }>();
  for (const item of recordsOf(list)) {
    const element = namedGuidOf(item.connectedElementId);
    if (!element) continue;
    const bound = bounds.get(element) ?? { area: 0, external: false, neighbours: new Set() };
    bounds.set(element, bound);
    bound.area += numberOr(item.area, 0);
    bound.external ||= item.isExternal === true;
    const neighbour = namedGuidOf(item.neighbouringZoneElementId);
    if (neighbour && neighbour !== zone) bound.neighbours.add(neighbour);
  }
  const via = new Map<string, string[]>();
  for (const [element, { neighbours }] of bounds) {
    for (const neighbour of neighbours) via.set(neighbour, [...(via.get(neighbour) ?? []), element]);
  }
  return [
    ...[...bounds].map(([element, { area, external, neighbours }]): RelationRow => {
      const more = neighbours.size > 0 ? { neighbours: [...neighbours] } : {};
      return [zone, 'bounded_by', element, { area: roundTo(area, 4), external, ...more }];
    }),
    ...[...via].map(
      ([neighbour, elements]): RelationRow => [
        zone,
        'other',
        neighbour,
        { rel: 'adjacent_zone', via: elements },
      ],
    ),
  ];
}
