/** Language model of the local agent, as set in the environment. */
export interface ModelSettings {
  /** Base URL of the server, without "/chat/completions". */
  readonly address: string;
  readonly model: string;
  readonly key?: string;
  /** Context size in tokens. */
  readonly context: number;
}

const USUAL_CONTEXT = 32_000;
const MIN_CONTEXT = 8_000;
/** Minimum length of a key that is removed from texts. Local servers get words such as "none" as a key. */
const MIN_SECRET_LENGTH = 12;

/** Reads the settings from the environment. Null if no model is set. */
export function modelSettings(env: NodeJS.ProcessEnv): ModelSettings | null {
  const { DOLVA_MODEL_ADDRESS, DOLVA_MODEL, DOLVA_MODEL_KEY, DOLVA_MODEL_CONTEXT } = env;
  if (!DOLVA_MODEL_ADDRESS && !DOLVA_MODEL) return null;
  if (!DOLVA_MODEL_ADDRESS || !DOLVA_MODEL) {
    throw new Error('A language model needs both DOLVA_MODEL_ADDRESS and DOLVA_MODEL.');
  }
  const context = Number(DOLVA_MODEL_CONTEXT || USUAL_CONTEXT);
  if (!(context >= MIN_CONTEXT)) {
    throw new Error(`DOLVA_MODEL_CONTEXT must be a number of tokens, at least ${MIN_CONTEXT}.`);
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

/** Returns a warning if the key would be sent without encryption, else null. */
export function keyWarning({ address, key }: ModelSettings): string | null {
  const { protocol, hostname, host } = new URL(address);
  const isHere = /^(?:localhost|127(?:\.\d+){3}|\[::1\])$/.test(hostname);
  if (!key || protocol === 'https:' || isHere) return null;
  return `Your messages and the key of the language model go to ${host} without encryption. Use its https address if it has one.`;
}

/** Removes the key from a text, such as the output of a command or an error message of the server. */
export function withoutKey(text: string, { key }: ModelSettings): string {
  return key && key.length >= MIN_SECRET_LENGTH ? text.replaceAll(key, '[key]') : text;
}
