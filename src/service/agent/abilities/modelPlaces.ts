import type { AgentFunction } from '../../../shared/records/tools';
import { bullets, code } from '../markdown';
import { type Turn, Unable } from '../Turn';

/** Storeys or rooms to which a question is limited. */
export interface Place {
  /** Name with a preposition, for use in a sentence. */
  readonly name: string;
  /** SQL condition on the entity `e`, with a question mark for each id. */
  readonly sql: string;
  readonly ids: readonly string[];
  readonly isRoom: boolean;
}

interface PlaceRow {
  readonly id: string;
  readonly name: string;
  readonly kind: string;
}

type Ask = (
  turn: Turn,
  tool: AgentFunction,
  args: object,
  detail: string,
) => Promise<{ readonly rows?: readonly object[] }>;

const IN_ROOM = "r.rel IN ('in_room', 'in_space', 'from_room', 'to_room')";
const MAX_NAMES = 20;

const PLACES = `
  SELECT native_id AS id, name, kind FROM entities
  WHERE kind IN ('level', 'room') AND name != '' ORDER BY kind, name`;

/**
 * Returns a query for whether the index has any rooms for these categories. For most categories, it only has
 * the storeys.
 */
export const knownInRooms = (marks: string): string =>
  `SELECT 1 FROM relations r JOIN entities e ON e.eid = r.from_eid WHERE ${IN_ROOM} AND e.category IN (${marks}) LIMIT 1`;

/**
 * Finds the storeys or rooms with a name. Throws if there are none: counting in an unknown place would give
 * 0, which would be wrong.
 */
export async function findPlace(turn: Turn, model: string, written: string, ask: Ask): Promise<Place> {
  const found = await ask(turn, 'model_query', { model, sql: PLACES, limit: 2000 }, written);
  // The columns are defined by the query.
  const all = (found.rows ?? []) as readonly PlaceRow[];
  const wanted = written.toLowerCase();
  const exact = all.filter(({ name }) => name.toLowerCase() === wanted);
  const fitting = exact.length > 0 ? exact : all.filter(({ name }) => name.toLowerCase().includes(wanted));
  const kind = fitting[0]?.kind;
  const places = fitting.filter((place) => place.kind === kind);
  const ids = places.map(({ id }) => id);
  const name = [...new Set(places.map((place) => place.name))].join(', ');
  const marks = ids.map(() => '?').join(', ');
  if (kind === 'level')
    return { name: `on ${name}`, sql: `AND e.level_ref IN (${marks})`, ids, isRoom: false };
  const namesOf = (wantedKind: string) => {
    const names = new Set(all.filter((place) => place.kind === wantedKind).map((place) => code(place.name)));
    return bullets([...names].slice(0, MAX_NAMES));
  };
  if (kind === undefined) {
    throw new Unable(
      `There is no storey or room ${code(written)} in this model. Its storeys:\n\n${namesOf('level')}\n\nIts rooms:\n\n${namesOf('room') || 'none'}`,
    );
  }
  const inRoom = `SELECT 1 FROM relations r WHERE r.from_eid = e.eid AND ${IN_ROOM} AND r.to_ref IN (${marks})`;
  return { name: `in ${name}`, sql: `AND EXISTS (${inRoom})`, ids, isRoom: true };
}
