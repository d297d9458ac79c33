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
  ['the title begins so', 'sched', 100, [0, 1, 2, 3, 4]],
  ['the id does', 'door-l', 95, []],
  ['a later word does', 'of', 80, [9, 10]],
  ['it stands within the title', 'chedu', 60, [1, 2, 3, 4, 5]],
  ['within the id', 'r-li', 55, []],
  ['scattered over the title', 'sdd', 40, [0, 4, 12]],
  ['scattered over the id', 'drls', 35, []],
  ['in the description', 'level', 20, []],
  ['the category begins so', 'draw', 15, []],
  ['two words', 'of sched', 180, [0, 1, 2, 3, 4, 9, 10]],
  ['one of two words is nowhere', 'sched xyz', 0, []],
])('%s: %s', (_name, query, score, hits) => {
  const match = find(query).find(({ command }) => command.id === 'door-list');
  expect([match?.score ?? 0, match?.hits ?? []]).toEqual([score, hits]);
});

test('of equals the earlier comes first, and without a query all stand in their order', () => {
  expect(find('cut').map(({ command }) => command.id)).toEqual(['sections', 'sheets']);
  const all = matchCommands(withTools(catalog), ' ');
  expect(all.map(({ category }) => category.id)).toEqual(['plans', 'tools']);
  expect(bestMatch(all.flatMap((group) => group.matches))?.command.id).toBe('door-list');
});

test('the best match of all is offered, though it stands in the last category', () => {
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
