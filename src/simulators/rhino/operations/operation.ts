import type { RhinoColor, RhinoPoint } from '../../../shared/cad/rhino/document';
import { Refusal } from '../../frame/bridge';
import { numberOf, textOf, textsOf } from '../../frame/values';
import type { Layer, State, Thing } from '../state';

export type Fields = Readonly<Record<string, unknown>>;

export interface Done {
  readonly state: State;
  /** Result of the operation in the response. */
  readonly result?: Fields;
}

export type Operation = (state: State, fields: Fields) => Done;

export const refuse = (message: string, code = 'rejected'): never => {
  throw new Refusal(code === 'not_found' ? 404 : 422, code, message);
};

export function pointOf(fields: Fields, name: string): RhinoPoint {
  const value = fields[name];
  if (!Array.isArray(value) || value.length !== 3 || !value.every(Number.isFinite)) {
    return refuse(`"${name}" must be a point`);
  }
  return [numberOf(value[0]), numberOf(value[1]), numberOf(value[2])];
}

export const colorOf = (fields: Fields, name: string): RhinoColor => pointOf(fields, name);

export function positiveOf(fields: Fields, name: string): number {
  const value = numberOf(fields[name]);
  return value > 0 ? value : refuse(`"${name}" must be above zero`);
}

export function thingsIn(state: State, fields: Fields): readonly Thing[] {
  const ids = textsOf(fields.ids);
  if (ids.length === 0) refuse('"ids" names no object');
  return ids.map((id) => state.objects.get(id) ?? refuse(`There is no object ${id}.`, 'not_found'));
}

export const layerIn = (state: State, id: unknown): Layer =>
  state.layers.find((layer) => layer.id === id) ?? refuse(`There is no layer ${textOf(id)}.`, 'not_found');

export function withThings(state: State, things: readonly Thing[]): State {
  const objects = new Map(state.objects);
  for (const thing of things) objects.set(thing.id, thing);
  return { ...state, objects };
}

export function withoutThings(state: State, ids: readonly string[]): State {
  const objects = new Map(state.objects);
  for (const id of ids) objects.delete(id);
  return { ...state, objects };
}

/**
 * Returns a list in which the matching items are changed, or removed if `change` returns null. Throws if no
 * item matches.
 */
export function replaced<Item>(
  items: readonly Item[],
  isWanted: (item: Item, index: number) => boolean,
  change: (item: Item) => Item | null,
): readonly Item[] {
  if (!items.some(isWanted)) refuse('There is no such item.', 'not_found');
  return items.flatMap((item, index) => (isWanted(item, index) ? (change(item) ?? []) : [item])) as Item[];
}
