import { namedGuidOf } from '../../../shared/cad/archicad/guids';
import { filledOr, numberOr, recordsOf, textOr } from '../../../shared/read';
import type { IndexBatch, IndexPort } from '../../modelIndex/batch';
import { listIn } from '../values';
import { type ArchicadCommandSession, askAbout, type Fields } from './ArchicadCommandSession';
import type { RelationRow } from './relations';
import { catalogueId } from './values';

/** A duct, a pipe or a piece of equipment. */
export interface MepElement {
  readonly guid: string;
  readonly type: string | null;
  readonly domain: string | null;
}

export interface MepPorts {
  readonly ports: readonly IndexPort[];
  readonly port_links: NonNullable<IndexBatch['port_links']>;
  readonly relations: readonly RelationRow[];
}

export async function readMepElements(io: ArchicadCommandSession): Promise<readonly MepElement[]> {
  const answer = await io.tryTapir('GetMEPElements');
  return recordsOf(answer && listIn(answer)).flatMap((entry) => {
    const guid = namedGuidOf(entry.elementId);
    return guid ? [{ guid, type: filledOr(entry.type, null), domain: filledOr(entry.domain, null) }] : [];
  });
}

/** Returns the ports of MEP elements, the connections between them, and the systems that they belong to. */
export async function readMepPorts(io: ArchicadCommandSession, ids: readonly string[]): Promise<MepPorts> {
  const byId = await askAbout(io, 'GetMEPPorts', ids, ({ ports }) => recordsOf(ports));
  const all = [...byId].flatMap(([id, ports]) =>
    ports.flatMap((port) => {
      const guid = namedGuidOf(port.portId);
      return guid ? [{ id, port: guid, data: port }] : [];
    }),
  );
  const memberships = new Map(
    all.flatMap(({ id, data }) => {
      const system = catalogueId('mepsys', data.systemId);
      return system ? [[`${id} ${system}`, [id, 'member_of_system', system, null] as const]] : [];
    }),
  );
  return {
    ports: all.map(({ id, port, data }) => portRow(id, port, data)),
    port_links: all.flatMap(({ id, port, data }) => {
      const other = namedGuidOf(data.connectedElementId);
      const otherPort = namedGuidOf(data.connectedPortId);
      return other && otherPort ? [[id, port, other, otherPort] as const] : [];
    }),
    relations: [...memberships.values()],
  };
}

const FLOWS: Readonly<Record<string, string>> = { FlowIn: 'in', FlowOut: 'out' };

function portRow(id: string, port: string, data: Fields): IndexPort {
  const { name, nominalSize, connectionStyle, isPhysicallyConnected } = data;
  const shape = filledOr(data.shape, null);
  const width = numberOr(data.width, null);
  const height = numberOr(data.height, null);
  const isRound = /circ|round/i.test(shape ?? '');
  return {
    id,
    port,
    domain: filledOr(data.domain, null),
    shape,
    ...(isRound ? { d: width } : { w: width, h: height }),
    origin: pointOf(data.position),
    dir: pointOf(data.direction),
    flow: FLOWS[textOr(data.flow, '')] ?? null,
    system: catalogueId('mepsys', data.systemId),
    connected: typeof isPhysicallyConnected === 'boolean' ? isPhysicallyConnected : null,
    extra: { name, nominalSize, connectionStyle },
  };
}

function pointOf(value: unknown): IndexPort['origin'] {
  const [point] = recordsOf([value]);
  const x = numberOr(point?.x, null);
  const y = numberOr(point?.y, null);
  return x === null || y === null ? null : [x, y, numberOr(point?.z, 0)];
}
