import type { AgentFunction } from '../../../shared/records/tools';
import { bullets, code } from '../markdown';
import { type Turn, Unable } from '../Turn';
import { namesFitting } from './namesFitting';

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
) => Promise<{ readonly rows?: readonly object[]; readonly truncated?: boolean }>;

const IN_ROOM = "r.rel IN ('in_room', 'in_space', 'from_room', 'to_room')";
const MAX_NAMES = 20;
const MAX_NAMES_IN_SENTENCE = 5;

const PLACES = `
  SELECT native_id AS id, name, kind FROM entities
  WHERE kind IN ('level', 'room') AND name != '' ORDER BY kind, name, native_id LIMIT -1 OFFSET ?`;

/**
 * Returns a query for whether the index has the room of any entity `e` that meets the condition. For most
 * categories, it only has the storeys.
 */
export const knownInRooms = (condition: string): string =>
  `SELECT 1 FROM relations r JOIN entities e ON e.eid = r.from_eid WHERE ${IN_ROOM} AND ${condition} LIMIT 1`;

/** Matches a name behind the word for its kind, as in "room Kitchen" or "floor 1". */
const KIND = /^(?:(?<level>level|storey|story|floor)|room|zone|space)\s+(?<name>.+)$/is;

/** Returns the places that are meant. "Room Kitchen" only means the room "Kitchen" if no name contains both words. */
function placesNamed(all: readonly PlaceRow[], written: string): readonly PlaceRow[] {
  const nameOf = ({ name }: PlaceRow) => [name];
  const found = namesFitting(all, written, nameOf);
  const { name, level } = KIND.exec(written)?.groups ?? {};
  if (found.length > 0 || name === undefined) return found;
  const ofKind = all.filter(({ kind }) => kind === (level === undefined ? 'room' : 'level'));
  return namesFitting(ofKind, name, nameOf);
}

/** Returns all storeys and rooms with a name. The tool returns them in parts. */
async function namedPlaces(
  turn: Turn,
  model: string,
  written: string,
  ask: Ask,
): Promise<readonly PlaceRow[]> {
  const places: PlaceRow[] = [];
  for (;;) {
    const args = { model, sql: PLACES, params: [places.length], limit: 2000 };
    const { rows = [], truncated = false } = await ask(turn, 'model_query', args, written);
    // The columns are defined by the query.
    places.push(...(rows as readonly PlaceRow[]));
    if (!truncated || rows.length === 0) return places;
  }
}

/**
 * Finds the storeys or rooms with a name. Throws if there are none: counting in an unknown place would give
 * 0, which would be wrong.
 */
export async function findPlace(turn: Turn, model: string, written: string, ask: Ask): Promise<Place> {
  const all = await namedPlaces(turn, model, written, ask);
  const fitting = placesNamed(all, written);
  const kind = fitting[0]?.kind;
  const places = fitting.filter((place) => place.kind === kind);
  const ids = places.map(({ id }) => id);
  const names = [...new Set(places.map((place) => place.name))];
  const others = names.length - MAX_NAMES_IN_SENTENCE;
  const name = `${names.slice(0, MAX_NAMES_IN_SENTENCE).join(', ')}${others > 0 ? ` and ${others} more` : ''}`;
  const marks = ids.map(() => '?').join(', ');
  if (kind === 'level')
    return { name: `on ${name}`, sql: `AND e.level_ref IN (${marks})`, ids, isRoom: false };
  const namesOf = (wantedKind: string) => {
    const ofKind = all.filter((place) => place.kind === wantedKind);
    const known = [...new Set(ofKind.map((place) => code(place.name)))];
    const more = known.length - MAX_NAMES;
    return bullets([...known.slice(0, MAX_NAMES), ...(more > 0 ? [`… and ${more} more`] : [])]);
  };
  if (kind === undefined) {
    throw new Unable(
      `There is no storey or room ${code(written)} in this model. Its storeys:\n\n${namesOf('level')}\n\nIts rooms:\n\n${namesOf('room') || 'none'}`,
    );
  }
  const inRoom = `SELECT 1 FROM relations r WHERE r.from_eid = e.eid AND ${IN_ROOM} AND r.to_ref IN (${marks})`;
  return { name: `in ${name}`, sql: `AND EXISTS (${inRoom})`, ids, isRoom: true };
}
