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
  ['opening a chat takes a clean draft’s place', 'a *d1', (s) => openChat(s, 'P', 'b'), 'a *b'],
  ['opening a chat keeps a written draft', '*d1! a', (s) => openChat(s, 'P', 'b'), 'd1! a *b'],
  ['opening a chat keeps a clean draft behind', 'd1 *a', (s) => openChat(s, 'P', 'b'), 'd1 a *b'],
  ['an open chat is only activated', 'a *d1', (s) => openChat(s, 'P', 'a'), '*a d1'],
  ['another project begins with no tabs', 'a *b', (s) => openChat(s, 'Q', 'c'), '*c'],
  ['a clean draft is used again', 'a *d1', (s) => beginDraft(s, 'P', makeDraft), 'a *d1'],
  ['a clean draft behind is used again', 'd1 *a', (s) => beginDraft(s, 'P', makeDraft), '*d1 a'],
  ['a written draft gets company', '*d1!', (s) => beginDraft(s, 'P', makeDraft), 'd1! *d9'],
  ['restoring the active chat', '', () => restoreChats('P', ['a', 'b'], 'a', makeDraft), '*a b'],
  ['restoring without it adds a draft', '', () => restoreChats('P', ['a'], 'x', makeDraft), 'a *d9'],
  ['an earlier draft takes a clean one’s place', 'a *d1', (s) => restoreDraft(s, 'P', 'draft:2'), 'a *d2!'],
  ['an earlier draft stands behind', '*a d1', (s) => restoreDraft(s, 'P', 'draft:2'), '*a d1 d2!'],
  ['own tabs are enough', 'a *b', (s) => ensureTab(s, 'P', makeDraft), 'a *b'],
  ['foreign tabs give way to a draft', 'a *b', (s) => ensureTab(s, 'Q', makeDraft), '*d9'],
  ['closing activates the right-hand neighbour', 'a *b c', (s) => closeTab(s, 'chat:b', makeDraft), 'a *c'],
  ['closing the last activates the new last', 'a b *c', (s) => closeTab(s, 'chat:c', makeDraft), 'a *b'],
  ['closing another keeps the active one', 'a *b', (s) => closeTab(s, 'chat:a', makeDraft), '*b'],
  ['closing the only one leaves a draft', '*a', (s) => closeTab(s, 'chat:a', makeDraft), '*d9'],
  ['a draft becomes its chat in place', 'a *d1! b', (s) => convertDraft(s, 'draft:1', 'c'), 'a *c b'],
  ['a draft whose chat is open goes', '*d1 a', (s) => convertDraft(s, 'draft:1', 'a'), '*a'],
  ['a chat is no draft', '*a', (s) => convertDraft(s, 'chat:a', 'b'), '*a'],
])('%s', (_, before, change, after) => {
  expect(textOf(change(tabsOf(before)))).toBe(after);
});

test('without a project, closing the only tab leaves none', () => {
  expect(closeTab(tabsOf('*a', null), 'chat:a', makeDraft).tabs).toEqual([]);
});
