import { expect, test } from 'vitest';
import { fakeDolva } from '../../../dev/fakeDolva';
import { planElement } from '../../../plans/testing/planOf';
import { countPairs, elementNames, linkedPairs, solidPairs } from './solidLinks';

const named = (pairs: ReturnType<typeof solidPairs> | null) =>
  pairs?.map(({ target, operator }) => `${target}<${operator}`).join(' ');

test('every target is paired with every operator except itself', () => {
  expect(named(solidPairs(['A', 'B'], ['C', 'B']))).toBe('A<C A<B B<C');
  expect(countPairs(['A', 'B'], ['C', 'B'])).toBe(3);
  expect(countPairs(['A'], ['A'])).toBe(0);
});

test('only existing links are removed', async () => {
  const linksOf: Readonly<Record<string, readonly string[]>> = { A: ['C', 'X'], B: [] };
  let isAnswering = true;
  globalThis.dolva = fakeDolva({
    archicad: {
      async call({ parameters }) {
        if (!isAnswering) return { ok: false, code: 'dialog', message: 'A dialog is open.' };
        const elements = parameters?.elements as readonly { readonly elementId: { readonly guid: string } }[];
        const solidLinks = elements.map(({ elementId }) => ({
          solidLinksWithTheGivenTarget: linksOf[elementId.guid]?.map((guid) => ({ operatorId: { guid } })),
        }));
        return { ok: true, result: { solidLinks } };
      },
    },
  }).api;
  const read = () => linkedPairs('/house.pln', ['A', 'B'], ['C', 'D']);
  expect(named(await read())).toBe('A<C');
  isAnswering = false;
  expect(await read()).toBeNull();
});

test('elements are named by their type and ID', () => {
  const elements = [planElement('Wall', 'w1', { id: 'IW-03' }), planElement('Slab', 's1', { id: '' })];
  expect(elementNames(elements, ['s1', 'gone', 'w1'])).toEqual(['Slab', 'gone', 'Wall IW-03']);
});
