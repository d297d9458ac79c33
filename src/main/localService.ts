import { fork } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { KEY_ON_INPUT } from './modelKey';

/** Where pages find the hosted service, and what is special about it; they read it from their document. */
export type ServiceAddresses = Readonly<
  Record<'backendBase' | 'socketBase' | 'signInBase' | 'signInKey' | 'webSearch' | 'service', string>
>;

/** Of the search engine, which pages and core use alike. */
export function webSearchAddress({ DOLVA_WEB_SEARCH }: NodeJS.ProcessEnv): string {
  return DOLVA_WEB_SEARCH ?? 'https://www.google.com/search';
}

/** As people write addresses: without "https://" and with a slash at the end, too. */
function addressIn(name: string, written: string): URL {
  const hasScheme = written.includes('://');
  const whole = hasScheme ? written : `https://${written}`;
  const url = URL.canParse(whole) ? new URL(whole) : null;
  const isHere = url?.hostname === 'localhost' || url?.hostname === '127.0.0.1';
  if (url && isHere && !hasScheme) url.protocol = 'http:';
  // Tokens travel there, and the pages send none in the clear beyond this computer.
  if (url?.protocol === 'https:' || (url?.protocol === 'http:' && isHere)) return url;
  throw new Error(`${name} must be an https address, such as https://dolva.example. It is “${written}”.`);
}

const baseOf = ({ origin, pathname }: URL): string => origin + pathname.replace(/\/+$/, '');

/** The addresses of the service that the environment names, or null when it names none. */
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
  /** Of the language model. */
  readonly modelKey: string | undefined;
  /** For an app that nobody started on a terminal, where its sign-in codes would stand. */
  readonly answersCodes: boolean;
  readonly tell: (mishap: string) => void;
}

/** Starts the service of this machine, which ends with this process. */
export async function startLocalService(facts: LocalServiceFacts): Promise<ServiceAddresses> {
  const { userData, env, modelKey, answersCodes, tell } = facts;
  // Known to the app's pages alone, and good for this start only.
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

interface ServiceStarted {
  readonly port: number;
  readonly mishaps: readonly string[];
}

/** Answers the port. Should the service break down later, it comes back there, where the pages look for it. */
function runService(
  env: NodeJS.ProcessEnv,
  modelKey: string | undefined,
  tell: (mishap: string) => void,
): Promise<number> {
  const program = fileURLToPath(new URL('../service/index.js', import.meta.url));
  const service = fork(program, { env, stdio: ['pipe', 'inherit', 'inherit', 'ipc'] });
  // It may have ended before it has read the key, which is told below.
  service.stdin?.on('error', () => {}).end(modelKey);
  // It ends by itself when this process is gone, but only once it has started.
  const endWithApp = () => void service.kill();
  process.on('exit', endWithApp);
  service.once('exit', () => process.off('exit', endWithApp));
  return new Promise((resolve, reject) => {
    service.once('error', reject);
    service.once('exit', (code) => reject(new Error(`The local service ended with code ${code}.`)));
    service.once('message', (message) => {
      // It is ours, and sends one of these two.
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
        runService({ ...env, DOLVA_SERVICE_PORT: String(port) }, modelKey, tell).catch((error: unknown) =>
          console.error('[service] could not be started again:', error),
        );
      });
    });
  });
}
