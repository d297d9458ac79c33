import { expect, test } from 'vitest';
import { indexAnswer } from './indexAnswer';

const status = (state: string, others: number) => {
  const waiting = Array.from({ length: others }, (_, at) => ({
    model: `/p/Old ${at}.pln`,
    state,
    usable: false,
  }));
  const house = {
    model: '/p/House.pln',
    app: 'archicad',
    usable: true,
    state: 'ready',
    index_file: '/index',
  };
  return { models: [...waiting, house], tables: 'entities(eid)' };
};

test('the information needed for queries comes before unusable models', () => {
  const { output, indexing } = indexAnswer(status('failed', 99)) ?? {};
  expect(output).toMatch(/^Tables.*entities\(eid\).*House\.pln.*Old 0\.pln \(failed\).*and 49 more$/s);
  expect(indexing).toBeUndefined();
});

test('the model is told to wait only for an index that is being built', () => {
  expect(indexAnswer(status('building', 1))).toMatchObject({ indexing: 'under way' });
  const refused = (indexing: string) =>
    indexAnswer({ error: 'It is not usable yet. Read the model live with native_test meanwhile.', indexing });
  expect(refused('failed')).toEqual({ output: 'It is not usable yet.' });
  expect(refused('building')).toEqual({
    output: expect.stringMatching(/^It is not usable yet\. To wait/),
    indexing: 'under way',
  });
});
