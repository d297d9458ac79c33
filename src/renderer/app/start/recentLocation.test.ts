import { expect, test } from 'vitest';
import { recentFolderLocation } from './recentLocation';

test.each([
  ['/home/ada/Projects/Villa', '~/Projects'],
  ['/home/ada/Villa', '~'],
  ['/home/adam/Villa', '/home/adam'],
  ['/mnt', '/'],
])('the location of %s is %s', (path, location) => {
  expect(recentFolderLocation(path, '/home/ada/')).toBe(location);
});
