import { storedSession } from '../../src/renderer/app/auth/sessionFixture';
import type { TestService } from '../../src/service/testing/TestService';
import type { AppOptions } from './App';
import { Machine } from './AppProcess';

interface User {
  readonly email?: string;
  readonly name?: string;
  /** Port at which the app reaches the service. */
  readonly port?: number;
}

/** Returns options for an app whose user is already signed in at a hosted service. By default, it is Ada Byron. */
export async function signedInAt(
  service: TestService,
  { email = 'ada@office.example', name = 'Ada Byron', port = service.port }: User = {},
): Promise<Required<AppOptions>> {
  const data = { full_name: name };
  const { body } = await service.call('PUT', '/auth/v1/user', { data }, await service.signIn(email));
  const address = `http://localhost:${port}`;
  const key = `session:dolva-auth:${address}/auth/v1 ${address}/api/v1`;
  const machine = new Machine({ sessions: { [key]: storedSession(body, body.expires_in * 1000) } });
  return { machine, env: { DOLVA_BACKEND: `${address}/api/v1` } };
}
