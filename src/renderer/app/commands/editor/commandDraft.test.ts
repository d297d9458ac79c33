import { expect, test } from 'vitest';
import { draftOf, typeName, typeTitle } from './commandDraft';

test('the name of a new command follows its title until the user edits the name', () => {
  const titled = typeTitle(draftOf(undefined), 'Door schedule');
  expect(titled.name).toBe('door-schedule');
  const named = typeName(titled, 'My  Doors');
  expect(named.name).toBe('my-doors');
  expect(typeTitle(named, 'Windows').name).toBe('my-doors');
});
