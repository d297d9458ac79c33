import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { ChangeLog, type ObservedChanges } from './ChangeLog';

const changes = (given: Partial<ObservedChanges> = {}): ObservedChanges => ({
  source: 'archicad',
  added: [],
  modified: [],
  deleted: [],
  op: null,
  label: null,
  checkpoint: true,
  ...given,
});

const sha1 = (text: string) => createHash('sha1').update(text).digest('hex').slice(0, 8);

test('each revision depends on the previous one and on the changed elements', () => {
  const log = new ChangeLog('ABCDEF0123', '19723.x');
  log.append(changes({ reopened: true }));
  const set = log.append(changes({ added: ['A'], modified: ['B'], deleted: ['C'] }));
  expect(set.revision).toBe(`ABCDEF01.2.${sha1(`${sha1('00000000')}|A|B|C`)}`);
  expect(log.ended).toMatchObject({ revision: set.revision.replace('ABCDEF01', 'offline'), session: null });
});

test('reports if requested changes are no longer in the log', () => {
  const log = new ChangeLog('s', '');
  expect(log.since(0)).toEqual([]);
  for (let count = 0; count < 5001; count += 1) log.append(changes());
  expect(log.since(0)).toBeNull();
  expect(log.since(1)).toHaveLength(5000);
  expect(log.since(5001)).toEqual([]);
});

test('merges the changes of several checks, and attributes them to the editor if any of them is its own', () => {
  const log = new ChangeLog('s', '');
  log.append(changes({ modified: ['before'] }));
  log.append(changes({ added: ['A'], source: 'editor', op: 'ac.move' }));
  log.append(changes({ modified: ['reported'], checkpoint: false }));
  log.append(changes({ added: ['A', 'B'], label: 'Last' }));
  expect(log.checkedSince(1)).toMatchObject({
    source: 'editor',
    added: ['A', 'B'],
    modified: [],
    op: 'ac.move',
    label: 'Last',
    counter: 4,
  });
  expect(log.checkedSince(4)).toBeNull();
});
