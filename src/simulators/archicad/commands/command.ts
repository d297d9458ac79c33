import { type Archicad, REFUSED, Refusal } from '../Archicad';
import type { Element } from '../Project';
import { type Fields, guidOf, recordsOf, textOf } from '../values';

/** Runs a command. Returns the fields of the response, or throws a `Refusal`. */
export type Command = (archicad: Archicad, parameters: Fields) => Fields;
export type Commands = Readonly<Record<string, Command>>;

const errorOf = (error: unknown): Fields => {
  if (!(error instanceof Refusal)) throw error;
  return { error: { code: error.code, message: error.message } };
};

/** Returns one result for each entry of a list. If an entry fails, its result contains the error. */
export function each(list: unknown, answer: (entry: Fields, index: number) => Fields): readonly Fields[] {
  return recordsOf(list).map((entry, index) => {
    try {
      return answer(entry, index);
    } catch (error) {
      return errorOf(error);
    }
  });
}

/** Runs an edit for each entry of a list. The results only tell whether each entry succeeded. */
export function carryOut(list: unknown, work: (entry: Fields, index: number) => void): Fields {
  const executionResults = recordsOf(list).map((entry, index) => {
    try {
      work(entry, index);
      return { success: true };
    } catch (error) {
      return { success: false, ...errorOf(error) };
    }
  });
  return { executionResults };
}

/** Returns the element that an entry refers to, or throws. */
export function elementOf({ open }: Archicad, entry: unknown): Element {
  const guid = guidOf(entry);
  const element = guid && open?.elements.get(guid);
  if (!element) throw new Refusal(REFUSED, `There is no element ${guid ?? 'without a GUID'}`);
  return element;
}

/** Returns the element that an entry refers to, or throws if it doesn't exist or can't be changed. */
export function changeable(archicad: Archicad, entry: unknown): Element {
  const element = elementOf(archicad, entry);
  const reason = archicad.refused.get(element.guid);
  if (reason !== undefined) throw new Refusal(REFUSED, reason);
  if (element.database !== archicad.project.window.database) {
    throw new Refusal(REFUSED, 'The element is not in the window in front');
  }
  if (element.locked) throw new Refusal(REFUSED, 'The element is locked');
  if (element.reservedBy) throw new Refusal(REFUSED, `The element is reserved by ${element.reservedBy}`);
  return element;
}

/** Returns the value of a required parameter, or throws if it is missing. */
export function required<Value>(value: Value | null | undefined, name: string): Value {
  if (value === null || value === undefined) throw new Refusal(REFUSED, `"${name}" is missing or unknown`);
  return value;
}

export const requiredText = (value: unknown, name: string): string => required(textOf(value) || null, name);

export const done: Fields = { success: true };
