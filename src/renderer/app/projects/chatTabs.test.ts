import { expect, test } from 'vitest';
import {
  beginDraft,
  type ChatTabEntry,
  type ChatTabs,
  closeTab,
  convertDraft,
  ensureTab,
  openChat,
  restoreChats,
  restoreDraft,
} from './chatTabs';

/** Parses tabs from a text: "a *d1 d2!" means chat a, the active draft 1, and draft 2 with unsent text. */
function tabsOf(text: string, projectId: string | null = 'P'): ChatTabs {
  const words = text.split(' ').filter(Boolean);
  const keyOf = (word: string) => word.replace(/[*!]/g, '').replace(/^d(\d)$/, 'draft:$1');
  const tabs = words.map((word): ChatTabEntry => {
    const key = keyOf(word);
    return key.startsWith('draft:')
      ? { key, chatId: null, dirty: word.endsWith('!') }
      : { key: `chat:${key}`, chatId: key, dirty: false };
  });
  const active = words.findIndex((word) => word.startsWith('*'));
  return { projectId, tabs, activeKey: tabs[active]?.key ?? null };
}

function textOf({ tabs, activeKey }: ChatTabs): string {
  return tabs
    .map(({ key, chatId, dirty }) => {
      return `${key === activeKey ? '*' : ''}${chatId ?? key.replace('draft:', 'd')}${dirty ? '!' : ''}`;
    })
    .join(' ');
}

const makeDraft = () => ({ key: 'draft:9', chatId: null, dirty: false });

test.each<[string, string, (state: ChatTabs) => ChatTabs, string]>([
  ['opening a chat replaces an active empty draft', 'a *d1', (s) => openChat(s, 'P', 'b'), 'a *b'],
  ['opening a chat keeps a draft with text', '*d1! a', (s) => openChat(s, 'P', 'b'), 'd1! a *b'],
  ['opening a chat keeps an inactive empty draft', 'd1 *a', (s) => openChat(s, 'P', 'b'), 'd1 a *b'],
  ['an open chat is only activated', 'a *d1', (s) => openChat(s, 'P', 'a'), '*a d1'],
  ['opening a chat of another project closes the tabs', 'a *b', (s) => openChat(s, 'Q', 'c'), '*c'],
  ['an active empty draft is reused', 'a *d1', (s) => beginDraft(s, 'P', makeDraft), 'a *d1'],
  ['an inactive empty draft is reused', 'd1 *a', (s) => beginDraft(s, 'P', makeDraft), '*d1 a'],
  ['a draft with text isn’t reused', '*d1!', (s) => beginDraft(s, 'P', makeDraft), 'd1! *d9'],
  ['restoring the active chat', '', () => restoreChats('P', ['a', 'b'], 'a', makeDraft), '*a b'],
  [
    'restoring without an active chat adds a draft',
    '',
    () => restoreChats('P', ['a'], 'x', makeDraft),
    'a *d9',
  ],
  [
    'an earlier draft replaces an active empty one',
    'a *d1',
    (s) => restoreDraft(s, 'P', 'draft:2'),
    'a *d2!',
  ],
  [
    'an earlier draft is added in the background',
    '*a d1',
    (s) => restoreDraft(s, 'P', 'draft:2'),
    '*a d1 d2!',
  ],
  ['existing tabs of the project are kept', 'a *b', (s) => ensureTab(s, 'P', makeDraft), 'a *b'],
  ['tabs of another project are replaced by a draft', 'a *b', (s) => ensureTab(s, 'Q', makeDraft), '*d9'],
  ['closing a tab activates the one to its right', 'a *b c', (s) => closeTab(s, 'chat:b', makeDraft), 'a *c'],
  [
    'closing the last tab activates the new last one',
    'a b *c',
    (s) => closeTab(s, 'chat:c', makeDraft),
    'a *b',
  ],
  ['closing an inactive tab keeps the active one', 'a *b', (s) => closeTab(s, 'chat:a', makeDraft), '*b'],
  ['closing the only tab adds a draft', '*a', (s) => closeTab(s, 'chat:a', makeDraft), '*d9'],
  ['a draft is replaced by its chat', 'a *d1! b', (s) => convertDraft(s, 'draft:1', 'c'), 'a *c b'],
  ['a draft whose chat is already open is closed', '*d1 a', (s) => convertDraft(s, 'draft:1', 'a'), '*a'],
  ['a chat can’t be converted', '*a', (s) => convertDraft(s, 'chat:a', 'b'), '*a'],
])('%s', (_, before, change, after) => {
  expect(textOf(change(tabsOf(before)))).toBe(after);
});

test('without a project, closing the only tab leaves none', () => {
  expect(closeTab(tabsOf('*a', null), 'chat:a', makeDraft).tabs).toEqual([]);
});
