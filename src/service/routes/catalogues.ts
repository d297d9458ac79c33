import type { CommandCatalog, ModelCatalog } from '../../shared/protocol/rest';
import { LOCAL_EFFORT, LOCAL_MODEL } from '../agent/model';
import { type Route, route } from '../http/route';

export const catalogueRoutes: readonly Route[] = [
  route('GET', '/models', (): ModelCatalog => {
    return {
      models: [{ id: LOCAL_MODEL, label: 'Local agent', default: true, reasoning_efforts: [LOCAL_EFFORT] }],
      modes: [],
      default_reasoning_effort: LOCAL_EFFORT,
    };
  }),
  route('GET', '/commands', (): CommandCatalog => ({ categories: [] })),
  route('GET', '/project-templates', ({ service }) => service.starterFiles.index()),
  route('GET', '/project-templates/:extension', ({ service, params, query }) => {
    const version = query.get('version');
    return service.starterFiles.content(params.extension, version === null ? undefined : Number(version));
  }),
];
