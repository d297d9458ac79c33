import { expect, test } from 'vitest';
import { draftOf, typeName, typeTitle, withLatest } from './commandDraft';

test('the name of a new command follows its title until the user edits the name', () => {
  const titled = typeTitle(draftOf(undefined), 'Door schedule');
  expect(titled.name).toBe('door-schedule');
  const named = typeName(titled, 'My  Doors');
  expect(named.name).toBe('my-doors');
  expect(typeTitle(named, 'Windows').name).toBe('my-doors');
});

test('saving a command keeps what was changed elsewhere, except in fields that the user has changed, too', () => {
  const opened = { ...draftOf(undefined), name: 'doors', title: 'Doors', text: 'List the doors.' };
  const latest = { ...opened, title: 'All doors', text: 'List all doors.' };
  expect(withLatest({ ...opened, title: 'My doors' }, opened, latest)).toMatchObject({
    title: 'My doors',
    text: 'List all doors.',
  });
});
