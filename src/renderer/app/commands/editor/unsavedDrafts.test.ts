import { expect, test } from 'vitest';
import type { UserCommand } from '../../../../shared/records/commands';
import { draftOf } from './commandDraft';
import { keepDraft, unsavedDraft } from './unsavedDrafts';

test('a draft includes what was saved elsewhere, except in fields that the user has changed, too', () => {
  const doors: UserCommand = {
    id: 'doors',
    title: 'Doors',
    description: '',
    icon: '',
    text: 'List the doors.',
    files: [],
    created_at: '',
    updated_at: '',
  };
  keepDraft(doors, { ...draftOf(doors), title: 'My doors' });
  expect(unsavedDraft({ ...doors, title: 'All doors', text: 'List all doors.' })).toMatchObject({
    title: 'My doors',
    text: 'List all doors.',
  });
});
