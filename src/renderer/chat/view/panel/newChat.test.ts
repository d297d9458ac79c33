import { expect, test } from 'vitest';
import type { ModelCatalog } from '../../../../shared/protocol/rest';
import { greeting } from './NewChatTab';
import { defaultChatModel } from './newChats';

const catalog: ModelCatalog = {
  models: [
    { id: 'small', label: 'Small', reasoning_efforts: [] },
    { id: 'large', label: 'Large', default: true, reasoning_efforts: [] },
  ],
  modes: [],
  default_reasoning_effort: 'medium',
};

test('a new chat uses the default mode, or else the default model', () => {
  expect(defaultChatModel(catalog)).toEqual({ model: 'large', reasoning_effort: 'medium' });
  const modes = [{ id: 'fast', label: 'Fast', description: '', reasoning_efforts: [] }];
  expect(defaultChatModel({ ...catalog, modes })).toEqual({ model: 'fast', reasoning_effort: 'auto' });
  expect(defaultChatModel(null)).toEqual({});
});

test('the greeting contains the first name', () => {
  expect(greeting('  Mara Lindqvist ')).toBe('What are we building, Mara?');
  expect([greeting(' '), greeting(null)]).toEqual(['What are we building?', 'What are we building?']);
});
