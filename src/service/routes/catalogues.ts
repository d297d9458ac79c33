import { commandCatalog } from '../agent/commands';
import { LOCAL_MODELS } from '../agent/model';
import { type Route, route } from '../http/route';

export const catalogueRoutes: readonly Route[] = [
  route('GET', '/models', () => LOCAL_MODELS),
  route('GET', '/commands', commandCatalog),
  route('GET', '/project-templates', ({ service }) => service.starterFiles.index()),
  route('GET', '/project-templates/:extension', ({ service, params, query }) => {
    const version = query.get('version');
    return service.starterFiles.content(params.extension, version === null ? undefined : Number(version));
  }),
];
