import { isRecord } from '../../shared/isRecord';
import { invalid } from '../failure';

/** Reads the fields of a request. Each method checks the type of the value that it returns. */
export class Fields {
  constructor(readonly all: Readonly<Record<string, unknown>>) {}

  static parse(json: string): Fields {
    let value: unknown;
    try {
      value = JSON.parse(json);
    } catch {
      throw invalid('The request is not valid JSON.');
    }
    return Fields.of(value);
  }

  static of(value: unknown): Fields {
    if (!isRecord(value)) throw invalid('The request must be a JSON object.');
    return new Fields(value);
  }

  text(name: string): string {
    const value = this.all[name];
    if (typeof value !== 'string') throw invalid(`“${name}” must be a text.`);
    return value;
  }

  /** Returns the trimmed text. Throws if it is empty. */
  filledText(name: string): string {
    const value = this.text(name).trim();
    if (value === '') throw invalid(`“${name}” must not be empty.`);
    return value;
  }

  /** Returns undefined if the field is missing or null. */
  optionalText(name: string): string | undefined {
    return this.all[name] == null ? undefined : this.text(name);
  }

  flag(name: string): boolean {
    const value = this.all[name];
    if (typeof value !== 'boolean') throw invalid(`“${name}” must be true or false.`);
    return value;
  }

  list(name: string): readonly unknown[] {
    const value = this.all[name];
    if (!Array.isArray(value)) throw invalid(`“${name}” must be a list.`);
    return value;
  }

  texts(name: string): readonly string[] {
    return this.list(name).map((value) => {
      if (typeof value !== 'string') throw invalid(`“${name}” must hold texts.`);
      return value;
    });
  }

  records(name: string): readonly Fields[] {
    return this.list(name).map(Fields.of);
  }
}

/** Returns the normalised e-mail address, which is used to compare accounts and invitations. */
export function emailOf(fields: Fields): string {
  const email = fields.text('email').trim().toLowerCase();
  if (email.length > 254 || !/^[^\s@\p{C}]+@[^\s@\p{C}]+$/u.test(email)) {
    throw invalid('Please enter a valid email address.');
  }
  return email;
}
