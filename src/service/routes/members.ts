import type { ChatPlace } from '../chat/Clients';
import { missing } from '../failure';
import { emailOf } from '../http/Fields';
import { type Route, route } from '../http/route';
import type { Service } from '../service';

export const memberRoutes: readonly Route[] = [
  route('GET', '/projects/:project/members', ({ service, caller, params }) => {
    const { id } = service.projects.get(caller.user, params.project);
    return { items: service.members.list(id) };
  }),
  route('POST', '/projects/:project/members', async ({ service, caller, params, json }) => {
    const { id } = service.projects.getOwned(caller.user, params.project);
    const member = service.members.invite(id, emailOf(await json()));
    tellMembers(service, id, member.user_id);
    return member;
  }),
  route('DELETE', '/projects/:project/members/:member', ({ service, caller, params }) => {
    const { id } = service.projects.get(caller.user, params.project);
    const leaving = params.member === 'me';
    if (!leaving) service.projects.getOwned(caller.user, id);
    const member = service.members
      .list(id)
      .find((each) => (leaving ? each.user_id === caller.user.id : each.id === params.member));
    if (!member) throw missing('member');
    service.members.remove(id, member.id);
    tellMembers(service, id, member.user_id);
    const theirs = (place: ChatPlace) => place.projectId === id && place.userId === member.user_id;
    service.activeRuns.cancel(theirs);
    service.clients.dismiss(theirs, 4403, 'no member of the project');
  }),
];

function tellMembers(service: Service, projectId: string, userId: string | null | undefined): void {
  service.clients.send((client) => client.projectId === projectId, {
    type: 'project.changed',
    project_id: projectId,
    change: 'members',
    ...(userId ? { user_id: userId } : {}),
  });
}
