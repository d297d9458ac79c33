import { expect, test } from 'vitest';
import { avatarColor } from './Avatar';

test('the colour depends on the user id if it is known', () => {
  const color = avatarColor({ userId: 'u1' });
  expect(avatarColor({ userId: 'u1', id: 'm7', name: 'Ada', email: 'ada@example.com' })).toBe(color);
  expect(avatarColor({ id: 'u1', name: 'Ada' })).toBe(color);
  expect(avatarColor({})).toBe(avatarColor({ name: '' }));
});
