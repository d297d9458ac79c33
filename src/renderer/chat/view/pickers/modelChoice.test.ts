import { expect, test } from 'vitest';
import type { AgentModel, ModelCatalog } from '../../../../shared/protocol/rest';
import { modelChoice } from './modelChoice';

const model = (id: string, reasoning_efforts: readonly string[] = [], isDefault = false): AgentModel => ({
  id,
  label: id,
  reasoning_efforts,
  ...(isDefault && { default: true }),
});
const models: ModelCatalog = {
  models: [model('small', ['low']), model('large', [], true)],
  modes: [],
  default_reasoning_effort: 'medium',
};
const modes: ModelCatalog = {
  ...models,
  modes: [
    { ...model('work'), description: '' },
    { ...model('look', ['low', 'high']), description: '' },
  ],
};

test.each<[string, ModelCatalog | null, string | null, string | null, string | undefined, string]>([
  ['the default model and its effort', models, null, null, 'large', 'medium'],
  ['the stored values', models, 'large', 'max', 'large', 'max'],
  ['a model that no longer exists', models, 'old', 'max', 'large', 'max'],
  ['an effort that the model does not support', models, 'small', 'max', 'small', 'low'],
  ['modes instead of models', modes, 'large', null, 'work', 'auto'],
  ['a mode without automatic effort', modes, 'look', 'auto', 'look', 'low'],
  ['no catalog', null, 'large', null, undefined, 'high'],
])('%s', (_name, catalog, id, effort, current, shown) => {
  const choice = modelChoice(catalog, id, effort);
  expect([choice.current?.id, choice.effort]).toEqual([current, shown]);
});

test('choosing another model keeps the effort if it supports it', () => {
  const { options, effortFor } = modelChoice(models, 'large', 'high');
  expect(options.map(effortFor)).toEqual(['low', 'high']);
});
