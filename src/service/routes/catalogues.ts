import { type Route, route } from '../http/route';

export const catalogueRoutes: readonly Route[] = [
  route('GET', '/models', ({ service }) => service.models),
  route('GET', '/commands', ({ service }) => service.commands),
  route('GET', '/project-templates', ({ service }) => service.starterFiles.index()),
  route('GET', '/project-templates/:extension', ({ service, params, query }) => {
    const version = query.get('version');
    return service.starterFiles.content(params.extension, version === null ? undefined : Number(version));
  }),
];
