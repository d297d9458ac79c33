import { fork } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { KEY_ON_INPUT } from './modelKey';

/** Addresses and properties of the hosted service. Pages read them from their document. */
export type ServiceAddresses = Readonly<
  Record<'backendBase' | 'socketBase' | 'signInBase' | 'signInKey' | 'webSearch' | 'service', string>
>;

/** Returns the address of the search engine that both pages and core use. */
export function webSearchAddress({ DOLVA_WEB_SEARCH }: NodeJS.ProcessEnv): string {
  return DOLVA_WEB_SEARCH ?? 'https://www.google.com/search';
}

/** Reads an address as people type it: it may lack "https://" and end with a slash. */
function addressIn(name: string, written: string): URL {
  const hasScheme = written.includes('://');
  const whole = hasScheme ? written : `https://${written}`;
  const url = URL.canParse(whole) ? new URL(whole) : null;
  const isHere = url?.hostname === 'localhost' || url?.hostname === '127.0.0.1';
  if (url && isHere && !hasScheme) url.protocol = 'http:';
  // Tokens are sent to this address, so plain http is allowed only on this computer.
  if (url?.protocol === 'https:' || (url?.protocol === 'http:' && isHere)) return url;
  throw new Error(`${name} must be an https address, such as https://dolva.example. It is “${written}”.`);
}

const baseOf = ({ origin, pathname }: URL): string => origin + pathname.replace(/\/+$/, '');

/** Returns the addresses of the service that the environment configures, or null if it configures none. */
export function configuredService(env: NodeJS.ProcessEnv): ServiceAddresses | null {
  const { DOLVA_BACKEND, DOLVA_SIGN_IN, DOLVA_SIGN_IN_KEY = '' } = env;
  if (!DOLVA_BACKEND) return null;
  const backend = addressIn('DOLVA_BACKEND', DOLVA_BACKEND);
  return {
    backendBase: baseOf(backend),
    socketBase: backend.origin.replace(/^http/, 'ws'),
    signInBase: DOLVA_SIGN_IN
      ? baseOf(addressIn('DOLVA_SIGN_IN', DOLVA_SIGN_IN))
      : `${backend.origin}/auth/v1`,
    signInKey: DOLVA_SIGN_IN_KEY,
    webSearch: webSearchAddress(env),
    service: 'hosted',
  };
}

export interface LocalServiceFacts {
  readonly userData: string;
  readonly env: NodeJS.ProcessEnv;
  /** API key of the language model. */
  readonly modelKey: string | undefined;
  /**
   * Whether the service returns sign-in codes in its responses. An app that wasn't started in a terminal
   * can't print them there.
   */
  readonly answersCodes: boolean;
  readonly tell: (mishap: string) => void;
}

/** Starts the local service, which ends with this process. */
export async function startLocalService(facts: LocalServiceFacts): Promise<ServiceAddresses> {
  const { userData, env, modelKey, answersCodes, tell } = facts;
  // A new key for each start, known only to the app's pages.
  const key = randomBytes(24).toString('base64url');
  const own = {
    DOLVA_SERVICE_DATA: join(userData, 'service'),
    DOLVA_SERVICE_KEY: key,
    DOLVA_SERVICE_CODES: answersCodes ? 'answer' : 'print',
    DOLVA_MODEL_KEY: modelKey && KEY_ON_INPUT,
  };
  const address = `localhost:${await runService({ ...env, ...own }, modelKey, tell)}/${key}`;
  return {
    backendBase: `http://${address}/api/v1`,
    socketBase: `ws://${address}`,
    signInBase: `http://${address}/auth/v1`,
    signInKey: '',
    webSearch: webSearchAddress(env),
    service: 'local',
  };
}

/** Time in ms between attempts to restart the service. */
const RETRY_MS = 3000;

interface ServiceStarted {
  readonly port: number;
  readonly mishaps: readonly string[];
}

/**
 * Starts the service and returns its port. If the service crashes later, it is restarted on the same port,
 * where the pages expect it.
 */
function runService(
  env: NodeJS.ProcessEnv,
  modelKey: string | undefined,
  tell: (mishap: string) => void,
): Promise<number> {
  const program = fileURLToPath(new URL('../service/index.js', import.meta.url));
  const service = fork(program, { env, stdio: ['pipe', 'inherit', 'inherit', 'ipc'] });
  // The service may exit before it has read the key. The exit is handled below.
  service.stdin?.on('error', () => {}).end(modelKey);
  // The service exits by itself when this process has ended, but only once it has started up.
  const endWithApp = () => void service.kill();
  process.on('exit', endWithApp);
  service.once('exit', () => process.off('exit', endWithApp));
  return new Promise((resolve, reject) => {
    service.once('error', reject);
    service.once('exit', (code) => reject(new Error(`The local service ended with code ${code}.`)));
    service.once('message', (message) => {
      // The service is our own program and sends one of these two messages.
      const answer = message as ServiceStarted | { readonly failure: string };
      if ('failure' in answer) {
        reject(new Error(answer.failure));
        return;
      }
      const { port, mishaps } = answer;
      for (const mishap of mishaps) tell(mishap);
      resolve(port);
      service.once('exit', (code, signal) => {
        console.error(`[service] ended with ${signal ?? `code ${code}`} and is started again.`);
        void restartService({ ...env, DOLVA_SERVICE_PORT: String(port) }, modelKey, tell);
      });
    });
  });
}

/** Starts the service again, and retries until it runs: the pages have no other way to get it back. */
async function restartService(...start: Parameters<typeof runService>): Promise<void> {
  try {
    await runService(...start);
  } catch (error) {
    console.error(`[service] could not be started again. Dolva retries in ${RETRY_MS / 1000} s:`, error);
    setTimeout(() => void restartService(...start), RETRY_MS);
  }
}
