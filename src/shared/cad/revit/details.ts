import { eachOf, flag, maybe, number, numbersOf, or, type Read, recordOf, text } from '../../read';
import type { RevitElementDetails, RevitLocation, RevitParameter } from './operations';

type Point = readonly [x: number, y: number, z: number];
type Category = NonNullable<RevitElementDetails['category']>;
type ElementType = NonNullable<RevitElementDetails['type']>;
type Box = NonNullable<RevitElementDetails['bbox']>;

const point: Read<Point> = (value) => {
  const [x, y, z = 0] = numbersOf(value);
  return x === undefined || y === undefined ? undefined : [x, y, z];
};

const pointLocation = recordOf<Extract<RevitLocation, { readonly kind: 'point' }>>({
  kind: () => 'point',
  point,
});
const curveLocation = recordOf<Exclude<RevitLocation, { readonly kind: 'point' }>>({
  kind: or(text, 'curve'),
  a: point,
  b: point,
});

const parameter = recordOf<RevitParameter>({
  name: or(text, ''),
  group: maybe(text),
  storage: maybe(text),
  unit: maybe(text),
  value: maybe((value: unknown) => value),
  display: maybe(text),
  read_only: maybe(flag),
  is_type: maybe(flag),
});

/** Accepts null as well, which Revit sends if an element has no such value. */
const nullable =
  <Value>(read: Read<Value>): Read<Value | null> =>
  (value) =>
    value === null ? null : read(value);

/** Reads an element of which Revit returns only some details, for example after a change. */
export const readPartialDetails = recordOf<Partial<RevitElementDetails> & { readonly id: number }>({
  id: number,
  unique_id: maybe(text),
  category: maybe(nullable(recordOf<Category>({ builtin: text, name: text }))),
  family: maybe(nullable(text)),
  type: maybe(nullable(recordOf<ElementType>({ id: number, name: text }))),
  pinned: maybe(flag),
  parameters: maybe(eachOf(parameter)),
  type_parameters: maybe(eachOf(parameter)),
  location: maybe(nullable((value: unknown) => pointLocation(value) ?? curveLocation(value))),
  bbox: maybe(nullable(recordOf<Box>({ min: point, max: point }))),
});

/** Details of an element about which Revit has returned nothing yet. */
export const NO_DETAILS: RevitElementDetails = {
  id: 0,
  unique_id: '',
  category: null,
  family: null,
  type: null,
  pinned: false,
  location: null,
  parameters: {},
  type_parameters: {},
};

/** Reads an element with its parameters. Other details that are missing get their defaults. */
export const readDetails: Read<RevitElementDetails> = (value) => {
  const read = readPartialDetails(value);
  return read?.parameters && { ...NO_DETAILS, ...read };
};
