import type { ChatPlace } from '../chat/Clients';
import { type Route, route } from '../http/route';

export const projectRoutes: readonly Route[] = [
  route('GET', '/projects', ({ service, caller }) => ({ items: service.projects.list(caller.user) })),
  route('POST', '/projects', async ({ service, caller, json }) => {
    return service.projects.create(caller.user, (await json()).filledText('name'));
  }),
  route('GET', '/projects/:project', ({ service, caller, params }) => {
    return service.projects.detail(caller.user, params.project);
  }),
  route('PATCH', '/projects/:project', async ({ service, caller, params, json }) => {
    const { id } = service.projects.getOwned(caller.user, params.project);
    const fields = await json();
    service.projects.change(id, {
      name: fields.all.name === undefined ? undefined : fields.filledText('name'),
      instructions: fields.optionalText('instructions'),
    });
    return service.projects.get(caller.user, id);
  }),
  route('DELETE', '/projects/:project', ({ service, caller, params }) => {
    const { id } = service.projects.getOwned(caller.user, params.project);
    const inProject = (place: ChatPlace) => place.projectId === id;
    service.activeRuns.cancel(inProject);
    service.projects.remove(id);
    service.clients.send(inProject, { type: 'project.changed', project_id: id, change: 'deleted' });
    service.clients.dismiss(inProject, 4404, 'project deleted');
  }),

  route('PUT', '/projects/:project/sources', async ({ service, caller, params, json }) => {
    const { id } = service.projects.get(caller.user, params.project);
    const fields = await json();
    const machineId = fields.filledText('machine_id');
    const sources = fields.records('sources').map((source) => {
      return { path: source.filledText('path'), kind: source.text('kind') };
    });
    service.projects.setSources(id, machineId, sources);
    const stored = service.projects.detail(caller.user, id).sources;
    return { sources: stored.filter((source) => source.machine_id === machineId) };
  }),
  route('PUT', '/projects/:project/context-manifest', async ({ service, caller, params, json }) => {
    const { id } = service.projects.get(caller.user, params.project);
    const fields = await json();
    const manifest = {
      machine_id: fields.filledText('machine_id'),
      generated_at: fields.text('generated_at'),
      entry_count: fields.list('entries').length,
    };
    service.projects.setContextManifest(id, manifest);
    return manifest;
  }),
];
