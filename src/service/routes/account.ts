import type { Profile } from '../../shared/protocol/rest';
import { emailOf } from '../http/Fields';
import { openRoute, type Route, route } from '../http/route';

export const accountRoutes: readonly Route[] = [
  openRoute('POST', '/auth/request-otp', async ({ service, json }) => {
    const email = emailOf(await json());
    const code = service.codes.make(email);
    console.log(`\nSign-in code for ${email}: ${code}\n`);
    return service.answersCodes ? { code } : undefined;
  }),
  route('GET', '/auth/me', ({ caller: { user } }): Profile => {
    return { user: { ...user, avatar_url: null }, profile_complete: user.full_name !== null };
  }),
  route('POST', '/machines', async ({ service, caller, json }) => {
    const machine = await json();
    service.machines.register(caller.user, {
      machine_id: machine.filledText('machine_id'),
      hostname: machine.text('hostname'),
      platform: machine.text('platform'),
      arch: machine.text('arch'),
      app_version: machine.text('app_version'),
    });
  }),
];
