import { fork } from 'node:child_process';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** Where pages find the hosted service; they read it from their document. */
export type ServiceAddresses = Readonly<
  Record<'backendBase' | 'socketBase' | 'signInBase' | 'signInKey' | 'webSearch', string>
>;

const WEB_SEARCH = 'https://www.google.com/search';

/** The addresses of the service that the environment names, or null when it names none. */
export function configuredService(env: NodeJS.ProcessEnv): ServiceAddresses | null {
  const { DOLVA_BACKEND, DOLVA_SIGN_IN, DOLVA_SIGN_IN_KEY = '', DOLVA_WEB_SEARCH = WEB_SEARCH } = env;
  if (!DOLVA_BACKEND) return null;
  const backend = new URL(DOLVA_BACKEND);
  return {
    backendBase: backend.href.replace(/\/$/, ''),
    socketBase: backend.origin.replace(/^http/, 'ws'),
    signInBase: DOLVA_SIGN_IN ?? `${backend.origin}/auth/v1`,
    signInKey: DOLVA_SIGN_IN_KEY,
    webSearch: DOLVA_WEB_SEARCH,
  };
}

/** Starts the service of this machine, which ends with this process. */
export function startLocalService(userData: string, env: NodeJS.ProcessEnv): Promise<ServiceAddresses> {
  const program = fileURLToPath(new URL('../service/index.js', import.meta.url));
  const service = fork(program, {
    env: { ...env, DOLVA_SERVICE_DATA: join(userData, 'service') },
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
  });
  return new Promise((resolve, reject) => {
    service.once('message', (message) => {
      const { port } = message as { readonly port: number };
      const origin = `http://localhost:${port}`;
      resolve({
        backendBase: `${origin}/api/v1`,
        socketBase: `ws://localhost:${port}`,
        signInBase: `${origin}/auth/v1`,
        signInKey: '',
        webSearch: env.DOLVA_WEB_SEARCH ?? WEB_SEARCH,
      });
    });
    service.once('error', reject);
    service.once('exit', (code) => reject(new Error(`The local service ended with code ${code}.`)));
  });
}
