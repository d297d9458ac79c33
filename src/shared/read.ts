import { isRecord } from './isRecord';

/**
 * Reads a value that comes from outside, and returns undefined if it can't be used. Values are checked once,
 * where they come in, so that a wrong type can't crash a window later.
 */
export type Read<Value> = (value: unknown) => Value | undefined;

/** An optional field of a record. */
interface Maybe<Value> {
  readonly maybe: Read<Value>;
}

export type Fields = Readonly<Record<string, Read<unknown>>>;

type FieldsOf<Value> = {
  readonly [Name in keyof Value]-?: undefined extends Value[Name]
    ? Maybe<Exclude<Value[Name], undefined>>
    : Read<Value[Name]>;
};

/** Accepts a string, or a number, which is converted to one. */
export const text: Read<string> = (value) =>
  typeof value === 'string' ? value : typeof value === 'number' ? String(value) : undefined;

/** Accepts a string that isn't empty. CAD programs return an empty string for a missing value. */
export const filledText: Read<string> = (value) =>
  typeof value === 'string' && value !== '' ? value : undefined;

/** Accepts a string that contains more than white space. */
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

/** Accepts an array, and skips the entries that can't be used. */
export const listOf =
  <Item>(read: Read<Item>): Read<readonly Item[]> =>
  (value) =>
    Array.isArray(value)
      ? value.flatMap((entry) => {
          const item = read(entry);
          return item === undefined ? [] : [item];
        })
      : undefined;

/** Accepts a record with any field names, and drops the fields that can't be used. */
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

/**
 * Accepts any record. The given fields are dropped if they have the wrong type, and all other fields are kept
 * unchecked.
 */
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

/**
 * Accepts a record of a known type, all of whose fields have to be listed. Returns undefined if a required
 * field is missing or can't be used.
 */
export function recordOf<Value extends object>(fields: FieldsOf<Value>): Read<Value> {
  const entries = Object.entries<Read<unknown> | Maybe<unknown>>(fields);
  const read = partOf(
    Object.fromEntries(entries.map(([name, field]) => [name, 'maybe' in field ? field.maybe : field])),
  );
  const needed = entries.flatMap(([name, field]) => ('maybe' in field ? [] : [name]));
  return (value) => {
    const result = read(value);
    // TypeScript can't infer that the checked fields make up the record.
    return result && needed.every((name) => name in result) ? (result as Value) : undefined;
  };
}

/*
 * The following functions read single values and fall back to a default. They suit the responses of CAD
 * programs, in which some values are missing depending on the version of the program and of Dolva's plug-in.
 */

type Values = Readonly<Record<string, unknown>>;

const NO_VALUES: Values = {};

export const textOr = <Otherwise>(value: unknown, otherwise: Otherwise): string | Otherwise =>
  typeof value === 'string' ? value : otherwise;

/** Like `textOr`, but an empty string counts as missing. */
export const filledOr = <Otherwise>(value: unknown, otherwise: Otherwise): string | Otherwise =>
  filledText(value) ?? otherwise;

export const numberOr = <Otherwise>(value: unknown, otherwise: Otherwise): number | Otherwise =>
  number(value) ?? otherwise;

export const fieldsOf = (value: unknown): Values => (isRecord(value) ? value : NO_VALUES);

/**
 * Returns all items of an array, including those that can't be used, for lists in which the index matters.
 */
export const itemsOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

export const recordsOf = (value: unknown): readonly Values[] => itemsOf(value).filter(isRecord);

/** Like `recordsOf`, but keeps the indexes: undefined takes the place of items that aren't records. */
export const recordsInPlace = (value: unknown): readonly (Values | undefined)[] =>
  itemsOf(value).map((item) => (isRecord(item) ? item : undefined));

export const textsOf = (value: unknown): readonly string[] =>
  itemsOf(value).filter((item) => typeof item === 'string');

export const numbersOf = (value: unknown): readonly number[] =>
  itemsOf(value).filter((item) => typeof item === 'number');
