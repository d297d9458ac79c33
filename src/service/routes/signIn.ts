import type { Client } from '../chat/Clients';
import { ServiceFailure, unauthorized } from '../failure';
import { emailOf, Fields } from '../http/Fields';
import { openRoute, type Route, route } from '../http/route';

/** Routes of the sign-in service, compatible with the hosted one. */
export const signInRoutes: readonly Route[] = [
  openRoute('POST', '/verify', async ({ service, json }) => {
    const fields = await json();
    const email = emailOf(fields);
    if (!service.codes.redeem(email, fields.text('token').trim())) {
      throw new ServiceFailure(400, 'invalid_code', 'That code is invalid or has expired.');
    }
    return service.accounts.signIn(email);
  }),
  openRoute('POST', '/token', async ({ service, json }) => {
    const session = service.accounts.renew((await json()).text('refresh_token'));
    if (!session) throw unauthorized();
    return session;
  }),
  route('POST', '/logout', ({ service, caller }) => {
    service.accounts.signOut(caller);
    const isSignedOut = (client: Client) => client.sessionId === caller.sessionId;
    // The other windows of the session are disconnected before they can stop their runs themselves.
    service.activeRuns.cancel((run) =>
      service.clients.has((client) => isSignedOut(client) && run.isActor(client)),
    );
    service.clients.dismiss(isSignedOut, 4401, 'signed out');
  }),
  route('PUT', '/user', async ({ service, caller, json }) => {
    const data = Fields.of((await json()).all.data);
    return service.accounts.rename(caller, data.filledText('full_name'));
  }),
];
