import { isRecord } from '../../../shared/isRecord';
import { ArchicadBridgeError, elementsOf, officialCall, tapirCall, withArchicadLock } from '../bridge';
import { listIn } from '../values';

export type Fields = Readonly<Record<string, unknown>>;

const INDEX_COMMAND_MS = 120_000;

/**
 * Matches the errors with which different versions of Archicad report that one of their own commands doesn't
 * exist.
 */
const UNKNOWN_COMMAND = /unknown|not found|not exist|invalid command|unsupported/i;

/**
 * Reads the data for an index from one Archicad. The port's lock is held for one command at a time, so that
 * users who work in Archicad don't have to wait. Commands that this Archicad lacks are not sent again.
 */
export class ArchicadCommandSession {
  /** Commands that this Archicad lacks. Its own commands have the prefix "API.". */
  readonly missing = new Set<string>();
  /** Lists that Archicad has returned. */
  readonly #listed = new Set<string>();
  /** Classes of entities that are missing because Archicad has never returned their list, keyed by the list. */
  readonly #unlisted = new Map<string, readonly string[]>();

  constructor(readonly port: number) {}

  has(name: string): boolean {
    return !this.missing.has(name);
  }

  tapir(name: string, parameters: Fields = {}, timeoutMs = INDEX_COMMAND_MS): Promise<Fields> {
    return withArchicadLock(this.port, () => tapirCall(this.port, name, parameters, timeoutMs));
  }

  /** Runs a command of the add-on. Returns null if it is missing or refused. */
  tryTapir(name: string, parameters?: Fields, timeoutMs?: number): Promise<Fields | null> {
    return this.#try(
      name,
      () => this.tapir(name, parameters, timeoutMs),
      () => false,
    );
  }

  /** Runs one of Archicad's own commands. Returns null if it is missing or refused. */
  tryOfficial(name: string, parameters: Fields = {}): Promise<Fields | null> {
    const run = () => officialCall(this.port, name, parameters, INDEX_COMMAND_MS);
    return this.#try(
      `API.${name}`,
      () => withArchicadLock(this.port, run),
      ({ reason }) => UNKNOWN_COMMAND.test(reason),
    );
  }

  /** Classes of entities that Archicad has not listed. */
  get unlisted(): readonly string[] {
    return [...this.#unlisted.values()].flat();
  }

  /**
   * Returns the response with one of the project's lists, or an empty one if this Archicad doesn't support the
   * list. Throws if Archicad has returned the list before: it only refuses it for now, and nothing was deleted.
   */
  async list(name: string, classes: readonly string[], asking: Promise<Fields | null>): Promise<Fields> {
    const response = await asking;
    if (response) {
      this.#listed.add(name);
      this.#unlisted.delete(name);
      return response;
    }
    if (this.#listed.has(name)) throw new Error('Archicad does not list everything at the moment.');
    this.#unlisted.set(name, classes);
    return {};
  }

  async #try(
    name: string,
    ask: () => Promise<Fields>,
    isMissing: (error: ArchicadBridgeError) => boolean,
  ): Promise<Fields | null> {
    if (!this.has(name)) return null;
    try {
      return await ask();
    } catch (error) {
      if (!(error instanceof ArchicadBridgeError)) throw error;
      const { code } = error;
      if (code !== 'not_registered' && code !== 'command_failed') throw error;
      if (code === 'not_registered' || isMissing(error)) this.missing.add(name);
      return null;
    }
  }
}

/**
 * Reads the entry for each element in a response. Archicad returns the entries in the order of the request.
 * Entries with an error are skipped.
 */
export function byElement<Value>(
  ids: readonly string[],
  answer: Fields | null,
  read: (entry: Fields, id: string) => Value | null,
): ReadonlyMap<string, Value> {
  const entries = answer ? listIn(answer) : [];
  const found = new Map<string, Value>();
  ids.forEach((id, index) => {
    const entry = entries[index];
    const value = isRecord(entry) && !entry.error ? read(entry, id) : null;
    if (value !== null) found.set(id, value);
  });
  return found;
}

/** Runs a command of the add-on for a list of elements. Nothing is sent for an empty list. */
export async function askAbout<Value>(
  io: ArchicadCommandSession,
  command: string,
  ids: readonly string[],
  read: (entry: Fields, id: string) => Value | null,
  parameters: Fields = {},
): Promise<ReadonlyMap<string, Value>> {
  if (ids.length === 0) return new Map();
  return byElement(ids, await io.tryTapir(command, { elements: elementsOf(ids), ...parameters }), read);
}
