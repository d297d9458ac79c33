import { expect, test } from 'vitest';
import { Notice, Owner } from './lifecycle';

const fail = () => {
  throw new Error('stuck');
};

test('a failure doesn’t stop the remaining resources from being closed or listeners from being called', () => {
  const reached: string[] = [];
  const owner = new Owner('test');
  owner.own(() => reached.push('opened first'));
  owner.own(fail);
  owner.own(() => reached.push('opened last'));
  expect(owner.end).toThrow('stuck');

  const notice = new Notice<[string]>();
  notice.on(fail);
  notice.on((message) => reached.push(message));
  expect(() => notice.emit('news')).toThrow('stuck');
  expect(reached).toEqual(['opened last', 'opened first', 'news']);
});
