import { expect, test } from 'vitest';
import type { CommandCatalog } from '../../../../shared/protocol/rest';
import { bestMatch, matchCommands } from './matchCommands';
import { withTools } from './tools';

const item = (id: string, title: string, description = '') => ({ id, title, description, icon: 'Box' });
const catalog: CommandCatalog = {
  categories: [
    {
      id: 'plans',
      title: 'Drawings',
      items: [
        item('door-list', 'Schedule of doors', 'Lists them by level'),
        item('sections', 'Cut sections'),
        item('sheets', 'Cut sheets'),
      ],
    },
  ],
};

const find = (query: string) => matchCommands(catalog, query).flatMap((group) => group.matches);

test.each<[string, string, number, readonly number[]]>([
  ['the title begins with the query', 'sched', 100, [0, 1, 2, 3, 4]],
  ['the id begins with the query', 'door-l', 95, []],
  ['a later word begins with the query', 'of', 80, [9, 10]],
  ['the title contains the query', 'chedu', 60, [1, 2, 3, 4, 5]],
  ['the id contains the query', 'r-li', 55, []],
  ['the characters are scattered over the title', 'sdd', 40, [0, 4, 12]],
  ['the characters are scattered over the id', 'drls', 35, []],
  ['the description contains the query', 'level', 20, []],
  ['the category begins with the query', 'draw', 15, []],
  ['two words', 'of sched', 180, [0, 1, 2, 3, 4, 9, 10]],
  ['one of two words is missing', 'sched xyz', 0, []],
])('%s: %s', (_name, query, score, hits) => {
  const match = find(query).find(({ command }) => command.id === 'door-list');
  expect([match?.score ?? 0, match?.hits ?? []]).toEqual([score, hits]);
});

test('the earlier of two equal matches comes first, and an empty query keeps the order', () => {
  expect(find('cut').map(({ command }) => command.id)).toEqual(['sections', 'sheets']);
  const all = matchCommands(withTools(catalog), ' ');
  expect(all.map(({ category }) => category.id)).toEqual(['plans', 'tools']);
  expect(bestMatch(all.flatMap((group) => group.matches))?.command.id).toBe('door-list');
});

test('the best match is selected, even in the last category', () => {
  const groups = matchCommands(
    withTools({
      categories: [
        { ...catalog.categories[0], id: 'web', title: 'Web', items: [item('x', 'Publish', 'On the web')] },
      ],
    }),
    'web',
  );
  expect(groups).toHaveLength(2);
  expect(bestMatch(groups.flatMap((group) => group.matches))).toMatchObject({
    command: { id: 'web_search' },
    hits: [0, 1, 2],
  });
});
