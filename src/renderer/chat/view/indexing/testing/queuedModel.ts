import type { ModelIndexEntryStatus } from '../../../../../shared/records/models';

/** Creates the status of a model that is waiting to be indexed, unless `fields` say otherwise. */
export const queuedModel = (fields: Partial<ModelIndexEntryStatus> = {}): ModelIndexEntryStatus => ({
  path: '/p/House.pln',
  name: 'House.pln',
  app: 'archicad',
  state: 'queued',
  usable: false,
  stage: null,
  domain: null,
  done: 0,
  total: null,
  etaS: null,
  error: null,
  revision: null,
  file: '',
  indexedAt: null,
  ...fields,
});
