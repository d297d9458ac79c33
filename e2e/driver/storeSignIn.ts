import { join } from 'node:path';
import { Accounts } from '../../src/service/storage/Accounts';
import { openDatabase } from '../../src/service/storage/database';
import { Owner } from '../../src/shared/lifecycle';

/**
 * Creates the account of Ada Byron in the data of the local service. Returns what the app stores when she signs
 * in, for the `storage` of its settings.
 */
export function storeSignIn(userData: string): Readonly<Record<string, string>> {
  const owner = new Owner('prepared sign-in');
  const accounts = new Accounts(openDatabase(join(userData, 'service'), owner, console.warn));
  const { access_token } = accounts.signIn('ada@office.example');
  const caller = accounts.callerOf(access_token);
  if (!caller) throw new Error('The account was not stored.');
  const session = accounts.rename(caller, 'Ada Byron');
  owner.end();
  const expires_at = Date.now() + session.expires_in * 1000;
  return { 'session:dolva-auth:local': JSON.stringify({ ...session, expires_at }) };
}
