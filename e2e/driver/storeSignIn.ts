import { join } from 'node:path';
import { storedSession } from '../../src/renderer/app/auth/sessionFixture';
import { Accounts } from '../../src/service/storage/Accounts';
import { openDatabase } from '../../src/service/storage/database';
import { Owner } from '../../src/shared/lifecycle';

/**
 * Creates the account of Ada Byron in the data of the local service. Returns what the app stores when she signs
 * in, for the `sessions` of its machine.
 */
export function storeSignIn(userData: string): Readonly<Record<string, string>> {
  const owner = new Owner('prepared sign-in');
  const accounts = new Accounts(openDatabase(join(userData, 'service'), owner, console.warn));
  const { access_token } = accounts.signIn('ada@office.example');
  const caller = accounts.callerOf(access_token);
  if (!caller) throw new Error('The account was not stored.');
  const session = accounts.rename(caller, 'Ada Byron');
  owner.end();
  return { 'session:dolva-auth:local': storedSession(session, session.expires_in * 1000) };
}
