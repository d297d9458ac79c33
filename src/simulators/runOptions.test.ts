import { expect, test } from 'vitest';
import { runOptions } from './runOptions';

const path = 'projects/House.pln';

test.each([
  [['archicad', '--project', path, '--port', '5'], {}, { program: 'archicad', project: path, port: 5 }],
  // npm passes arguments in this form if they don't follow "--".
  [
    ['archicad', path, '5'],
    { npm_config_project: 'true', npm_config_port: 'true' },
    { project: path, port: 5 },
  ],
  [['archicad'], { npm_config_elements: '900' }, { program: 'archicad', elements: 900 }],
])('%j', (args, env, expected) => {
  expect(runOptions(args, env)).toMatchObject(expected);
});

test('doesn’t guess which option two bare numbers belong to', () => {
  const env = { npm_config_port: 'true', npm_config_elements: 'true' };
  expect(() => runOptions(['archicad', '5', '900'], env)).toThrow('write "--"');
});
