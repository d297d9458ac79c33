import type { CommandCatalog, ModelCatalog } from '../../shared/protocol/rest';
import { LOCAL_EFFORT, LOCAL_MODEL } from '../agent/model';
import { unavailable } from '../failure';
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
  route('GET', '/project-templates', () => ({ items: [], versioned: [] })),
  route('GET', '/project-templates/:extension', () => {
    throw unavailable('Project templates are');
  }),
];
