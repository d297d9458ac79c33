/** The language model that somebody has named. */
export interface ModelSettings {
  /** Of any server that speaks the usual protocol; ends before "/chat/completions". */
  readonly address: string;
  readonly model: string;
  readonly key?: string;
  /** How many tokens the model takes in at once. */
  readonly context: number;
}

const USUAL_CONTEXT = 32_000;
const LEAST_CONTEXT = 8_000;
/** Servers on one's own machine are given words such as "none" as a key, which stand in any text. */
const SHORTEST_SECRET = 12;

/** Null where no model is named. */
export function modelSettings(env: NodeJS.ProcessEnv): ModelSettings | null {
  const { DOLVA_MODEL_ADDRESS, DOLVA_MODEL, DOLVA_MODEL_KEY, DOLVA_MODEL_CONTEXT } = env;
  if (!DOLVA_MODEL_ADDRESS && !DOLVA_MODEL) return null;
  if (!DOLVA_MODEL_ADDRESS || !DOLVA_MODEL) {
    throw new Error('A language model needs both DOLVA_MODEL_ADDRESS and DOLVA_MODEL.');
  }
  const context = Number(DOLVA_MODEL_CONTEXT || USUAL_CONTEXT);
  if (!(context >= LEAST_CONTEXT)) {
    throw new Error(`DOLVA_MODEL_CONTEXT must be a number of tokens, at least ${LEAST_CONTEXT}.`);
  }
  return {
    address: addressOf(DOLVA_MODEL_ADDRESS),
    model: DOLVA_MODEL,
    key: DOLVA_MODEL_KEY || undefined,
    context,
  };
}

function addressOf(written: string): string {
  const trimmed = written.trim().replace(/(?:\/chat\/completions)?\/*$/, '');
  const url = URL.canParse(trimmed) ? new URL(trimmed) : null;
  if (url && /^https?:$/.test(url.protocol) && !url.username) return trimmed;
  throw new Error(`DOLVA_MODEL_ADDRESS must be an address such as http://localhost:8080/v1.`);
}

/** What the user has to know before the first message goes there; null when all is well. */
export function keyWarning({ address, key }: ModelSettings): string | null {
  const { protocol, hostname, host } = new URL(address);
  const isHere = /^(?:localhost|127(?:\.\d+){3}|\[::1\])$/.test(hostname);
  if (!key || protocol === 'https:' || isHere) return null;
  return `Your messages and the key of the language model go to ${host} without encryption. Give it an https address, if it has one.`;
}

/** A text as others may see it: without the key, which a command or a server may have told. */
export function withoutKey(text: string, { key }: ModelSettings): string {
  return key && key.length >= SHORTEST_SECRET ? text.replaceAll(key, '[key]') : text;
}
