import { expect, test } from 'vitest';
import { pythonVariables, withoutGitMonitor } from './projectCode';

test('the setting for Git is added to those of the user', () => {
  const mine = { GIT_CONFIG_COUNT: '1', GIT_CONFIG_KEY_0: 'user.name', GIT_CONFIG_VALUE_0: 'Ada' };
  expect(withoutGitMonitor(mine)).toEqual({
    ...mine,
    GIT_CONFIG_COUNT: '2',
    GIT_CONFIG_KEY_1: 'core.fsmonitor',
    GIT_CONFIG_VALUE_1: 'false',
  });
  expect(withoutGitMonitor({})).toMatchObject({ GIT_CONFIG_COUNT: '1', GIT_CONFIG_KEY_0: 'core.fsmonitor' });
});

test.each([
  'python3 -c "import csv"',
  'python3.12 -u -X utf8 -c "import csv"',
  'cd Lists && /usr/bin/python3 - <<EOF\nimport csv\nEOF',
  "python3 <<'EOF'\nimport csv\nEOF",
  'cat code | python3',
])('Python doesn’t import files of the working folder in %s', (command) => {
  expect(pythonVariables(command)).toEqual({ PYTHONSAFEPATH: '1' });
});

test.each(['python3 rooms.py -c', 'python3 -m rooms', 'python3 -c "import csv"; python3 -u rooms.py', 'ls'])(
  'modules beside a script are still found in %s',
  (command) => {
    expect(pythonVariables(command)).toEqual({});
  },
);
