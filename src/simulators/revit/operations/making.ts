import { Refusal } from '../../frame/bridge';
import { itemsOf, numberOf, recordOf } from '../../frame/values';
import type { Point, Ring } from '../../geometry/points';
import type { Document } from '../Document';
import { type CategoryId, categories, type Element, type ElementType } from '../elements';

/** Data of a new element, as the request contains it. */
export type Fields = Readonly<Record<string, unknown>>;

/**
 * Returns the id of an element that another operation of the batch has created, or null if the value isn't
 * such a reference.
 */
export type Made = (reference: Fields) => number | null;

export type Maker = (document: Document, data: Fields, made: Made) => readonly Element[];

export const refuse = (message: string, code = 'bad_data') => new Refusal(422, code, message);

export function pointIn(value: unknown): Point | null {
  const [x, y] = itemsOf(value);
  return typeof x === 'number' && typeof y === 'number' ? { x, y } : null;
}

export function requiredPoint(value: unknown, name: string): Point {
  const at = pointIn(value);
  if (!at) throw refuse(`${name} must be a point`);
  return at;
}

export const ringIn = (value: unknown): Ring => itemsOf(value).flatMap((entry) => pointIn(entry) ?? []);

/**
 * Returns the element with the given id, which may be a number or a record. Throws if it isn't of the
 * expected kind.
 */
export function requiredElement(document: Document, value: unknown, kind: Element['shape']['kind']): Element {
  const id = numberOf(recordOf(value).id ?? value, -1);
  const element = document.elements.get(id);
  if (element?.shape.kind !== kind) throw refuse(`There is no ${kind} ${id}`, 'not_found');
  return element;
}

export function typeIn(document: Document, data: Fields, category: CategoryId): ElementType {
  const id = recordOf(data.type).id;
  const types = document.types.filter((type) => type.category === category);
  const found =
    id === undefined ? types.find(({ isDefault }) => isDefault) : types.find((type) => type.id === id);
  if (found) return found;
  throw new Refusal(422, 'not_found', `${categories[category].name} have no type ${id ?? ''}`.trim(), {
    candidates: types.map(({ name }) => name),
  });
}

/** Returns the height of a new element, which is given either directly or by its top level. */
export function heightFrom(document: Document, data: Fields, level: Element, otherwise: number): number {
  if (data.top_level === undefined) return numberOf(data.height, otherwise);
  const top = requiredElement(document, data.top_level, 'level');
  const between = document.elevationOf(top.id) - document.elevationOf(level.id);
  return between + numberOf(data.top_offset) - numberOf(data.base_offset);
}
