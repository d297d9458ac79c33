import { isRecord } from '../../../shared/isRecord';
import { ArchicadBridgeError, elementsOf, officialCall, tapirCall, withArchicadLock } from '../bridge';
import { listIn } from '../values';

export type Fields = Readonly<Record<string, unknown>>;

const INDEX_COMMAND_MS = 120_000;

/** How Archicad's own commands say, in various versions, that they don't exist. */
const UNKNOWN_COMMAND = /unknown|not found|not exist|invalid command|unsupported/i;

/**
 * Asks one Archicad for what an index holds. Each command takes the port's lock for itself, so that whoever works
 * in Archicad gets in between. A command that this Archicad lacks is not sent again.
 */
export class ArchicadCommandSession {
  /** Those of Archicad itself with "API." in front. */
  readonly missing = new Set<string>();

  constructor(readonly port: number) {}

  has(name: string): boolean {
    return !this.missing.has(name);
  }

  tapir(name: string, parameters: Fields = {}, timeoutMs = INDEX_COMMAND_MS): Promise<Fields> {
    return withArchicadLock(this.port, () => tapirCall(this.port, name, parameters, timeoutMs));
  }

  official(name: string, parameters: Fields = {}, timeoutMs = INDEX_COMMAND_MS): Promise<Fields> {
    return withArchicadLock(this.port, () => officialCall(this.port, name, parameters, timeoutMs));
  }

  /** Null when the command is missing or refused. */
  tryTapir(name: string, parameters?: Fields, timeoutMs?: number): Promise<Fields | null> {
    return this.#try(
      name,
      () => this.tapir(name, parameters, timeoutMs),
      () => false,
    );
  }

  /** The same for Archicad's own commands. */
  tryOfficial(name: string, parameters?: Fields, timeoutMs?: number): Promise<Fields | null> {
    return this.#try(
      `API.${name}`,
      () => this.official(name, parameters, timeoutMs),
      ({ reason }) => UNKNOWN_COMMAND.test(reason),
    );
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
 * What an answer has for each element. Archicad tells by the place alone which one an entry is for; those with an
 * error say nothing.
 */
export function byElement<Value>(
  ids: readonly string[],
  answer: Fields | null,
  read: (entry: Fields, id: string) => Value | null,
): ReadonlyMap<string, Value> {
  const entries = answer ? listIn(answer) : [];
  const found = new Map<string, Value>();
  ids.forEach((id, place) => {
    const entry = entries[place];
    const value = isRecord(entry) && !entry.error ? read(entry, id) : null;
    if (value !== null) found.set(id, value);
  });
  return found;
}

/** Asks the add-on one question about a list of elements; nothing is sent for none. */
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
