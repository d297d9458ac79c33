import { isRecord } from './isRecord';

/**
 * Values from outside are read once, where they come in: what has the wrong type must not take a window down
 * later on. Undefined stands for a value that can't be used.
 */
export type Read<Value> = (value: unknown) => Value | undefined;

/** A field that a record can do without. */
interface Maybe<Value> {
  readonly maybe: Read<Value>;
}

export type Fields = Readonly<Record<string, Read<unknown>>>;

type FieldsOf<Value> = {
  readonly [Name in keyof Value]-?: undefined extends Value[Name]
    ? Maybe<Exclude<Value[Name], undefined>>
    : Read<Value[Name]>;
};

/** A number is taken for the text that it reads as. */
export const text: Read<string> = (value) =>
  typeof value === 'string' ? value : typeof value === 'number' ? String(value) : undefined;

/** A text that isn't empty: CAD programs return an empty one where they have none. */
export const filledText: Read<string> = (value) =>
  typeof value === 'string' && value !== '' ? value : undefined;

/** A text that holds more than white space. */
export const writtenText: Read<string> = (value) =>
  typeof value === 'string' && value.trim() !== '' ? value : undefined;

export const number: Read<number> = (value) =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined;

export const flag: Read<boolean> = (value) => (typeof value === 'boolean' ? value : undefined);

export const record: Read<Readonly<Record<string, unknown>>> = (value) =>
  isRecord(value) ? value : undefined;

export const maybe = <Value>(read: Read<Value>): Maybe<Value> => ({ maybe: read });

export const or =
  <Value, Other>(read: Read<Value>, otherwise: Other) =>
  (value: unknown): Value | Other =>
    read(value) ?? otherwise;

/** Without the entries that can't be used. */
export const listOf =
  <Item>(read: Read<Item>): Read<readonly Item[]> =>
  (value) =>
    Array.isArray(value)
      ? value.flatMap((entry) => {
          const item = read(entry);
          return item === undefined ? [] : [item];
        })
      : undefined;

/** A record with names of any kind. Without the fields that can't be used. */
export const eachOf =
  <Value>(read: Read<Value>): Read<Readonly<Record<string, Value>>> =>
  (value) =>
    isRecord(value)
      ? Object.fromEntries(
          Object.entries(value).flatMap(([name, entry]) => {
            const field = read(entry);
            return field === undefined ? [] : [[name, field]];
          }),
        )
      : undefined;

/** A record in which these fields are of their types, or missing; others pass as they are. */
export const partOf =
  (fields: Fields): Read<Readonly<Record<string, unknown>>> =>
  (value) => {
    if (!isRecord(value)) return undefined;
    const result = { ...value };
    for (const [name, read] of Object.entries(fields)) {
      const field = read(value[name]);
      if (field === undefined) delete result[name];
      else result[name] = field;
    }
    return result;
  };

/** A record of a known type, each field of which has to be named. Without one that it needs it can't be used. */
export function recordOf<Value extends object>(fields: FieldsOf<Value>): Read<Value> {
  const entries = Object.entries<Read<unknown> | Maybe<unknown>>(fields);
  const read = partOf(
    Object.fromEntries(entries.map(([name, field]) => [name, 'maybe' in field ? field.maybe : field])),
  );
  const needed = entries.flatMap(([name, field]) => ('maybe' in field ? [] : [name]));
  return (value) => {
    const result = read(value);
    // The types of the fields say that they make up the record.
    return result && needed.every((name) => name in result) ? (result as Value) : undefined;
  };
}

/*
 * For records of which each value counts by itself: what a CAD program answers holds what its version and Dolva's
 * plug-in in it happen to know.
 */

type Values = Readonly<Record<string, unknown>>;

const NO_VALUES: Values = {};

export const textOr = <Otherwise>(value: unknown, otherwise: Otherwise): string | Otherwise =>
  typeof value === 'string' ? value : otherwise;

/** Like `textOr`, but an empty text counts as missing. */
export const filledOr = <Otherwise>(value: unknown, otherwise: Otherwise): string | Otherwise =>
  filledText(value) ?? otherwise;

export const numberOr = <Otherwise>(value: unknown, otherwise: Otherwise): number | Otherwise =>
  number(value) ?? otherwise;

export const fieldsOf = (value: unknown): Values => (isRecord(value) ? value : NO_VALUES);

/** With all that is in it, for lists whose places count. */
export const itemsOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

export const recordsOf = (value: unknown): readonly Values[] => itemsOf(value).filter(isRecord);

/** For lists whose positions count: undefined stands in place of what is no record. */
export const recordsInPlace = (value: unknown): readonly (Values | undefined)[] =>
  itemsOf(value).map((item) => (isRecord(item) ? item : undefined));

export const textsOf = (value: unknown): readonly string[] =>
  itemsOf(value).filter((item) => typeof item === 'string');

export const numbersOf = (value: unknown): readonly number[] =>
  itemsOf(value).filter((item) => typeof item === 'number');
