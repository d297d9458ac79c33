import { describe, expect, it } from 'vitest';
import type { ElementsAttachment } from '../../../../../shared/protocol/frames';
import { toWireAttachment, withElements, withExcerpt } from './attachments';

function elements(from: number, count: number, note?: string): ElementsAttachment {
  const items = Array.from({ length: count }, (_, at) => ({ id: String(from + at), name: '' }));
  return { model_path: '/house.IFC', model_name: 'house', view: '3d', items, ...(note && { note }) };
}

describe('model elements', () => {
  it('are added to those of the same model, up to a limit', () => {
    const first = withElements([], elements(0, 1));
    expect(first).toMatchObject([{ name: '1 element · house', ext: 'ifc', status: 'ready' }]);
    const joined = withElements(withElements(first, elements(0, 150)), elements(100, 150));
    expect(joined).toMatchObject([{ id: first[0]?.id, name: '200 elements · house' }]);
    expect(joined[0]?.elements?.items.at(-1)?.id).toBe('199');
  });

  it('are kept separate from annotations', () => {
    const attachments = withElements(withElements([], elements(0, 2)), elements(5, 1, 'Move it'));
    const names = withElements(attachments, elements(2, 1)).map(({ name }) => name);
    expect(names).toEqual(['3 elements · house', '1 element · house']);
  });
});

describe('excerpts', () => {
  const excerpt = { source_name: 'Brief', locator: 'p. 2', text: 'x'.repeat(25_000) };

  it('are shortened to the limit, and attached only once', () => {
    const attachments = withExcerpt([], '/brief.pdf', excerpt) ?? [];
    expect(attachments).toMatchObject([
      { name: 'Brief · p. 2', excerpt: { text: `${'x'.repeat(19_999)}…` } },
    ]);
    expect(withExcerpt(attachments, '/brief.pdf', excerpt)).toBeNull();
    expect(withExcerpt(attachments, '/brief.pdf', { ...excerpt, locator: null })).toHaveLength(2);
    expect(withExcerpt([], '/brief.pdf', { ...excerpt, text: ' \n' })).toBeNull();
  });

  it('are sent with their text and without a file listing', () => {
    const [attachment] = withExcerpt([], '/brief.pdf', { ...excerpt, text: 'x' }) ?? [];
    expect(attachment && toWireAttachment(attachment)).toEqual({
      name: 'Brief · p. 2',
      local_path: '/brief.pdf',
      kind: 'excerpt',
      file_id: null,
      mime: null,
      size: null,
      entries: null,
      excerpt: { ...excerpt, text: 'x' },
    });
  });
});
