import { expect, test } from 'vitest';
import { keyWarning, modelSettings } from './modelSettings';

const env = { DOLVA_MODEL_ADDRESS: 'http://localhost:8080/v1', DOLVA_MODEL: 'small' };

test('no settings mean no model, and incomplete ones are refused', () => {
  expect(modelSettings({})).toBeNull();
  expect(() => modelSettings({ DOLVA_MODEL: 'small' })).toThrow('DOLVA_MODEL_ADDRESS');
  expect(() => modelSettings({ ...env, DOLVA_MODEL_ADDRESS: 'localhost:8080' })).toThrow('such as http://');
  expect(() => modelSettings({ ...env, DOLVA_MODEL_CONTEXT: 'large' })).toThrow('number of tokens');
});

test.each([
  ['http://localhost:8080/v1/chat/completions', 'http://localhost:8080/v1', false],
  ['https://models.example/v1/', 'https://models.example/v1', false],
  ['http://office.example/v1', 'http://office.example/v1', true],
])('%s becomes the base URL %s', (written, address, isWarned) => {
  const settings = modelSettings({ ...env, DOLVA_MODEL_ADDRESS: written, DOLVA_MODEL_KEY: 'key' });
  expect(settings?.address).toBe(address);
  expect(settings && keyWarning(settings) !== null).toBe(isWarned);
});
