import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join, sep } from 'node:path';
import { expect, test } from 'vitest';
import { posixTest } from '../../../shell/testing/systems';
import { expandUserPath } from '../../handlers/arguments';
import { ToolError } from '../../os/toolError';
import { temporaryFolder } from '../testing/temporaryFolder';
import { createPathPolicy, type ToolPathPolicy } from './pathPolicy';

const SKILLS = 'Skill files cannot be opened.';
const OWN_DATA = 'Dolva’s own data can’t be opened';
const OUTSIDE = 'Path is outside';

function openHome(platform: NodeJS.Platform = 'linux') {
  const home = temporaryFolder();
  for (const folder of ['project/plans', 'project-old', 'chat/subagents/sub_1', 'Dolva/.skills']) {
    mkdirSync(join(home, folder), { recursive: true });
  }
  writeFileSync(join(home, 'attached.pdf'), '');
  const paths = createPathPolicy(home, join(home, 'data'), platform, {});
  /**
   * Returns the path that the agent gets, relative to the home folder, or the beginning of the error message.
   */
  const ask = async (path: string, roots: readonly string[], policy: ToolPathPolicy = {}) => {
    try {
      const found = await paths.resolveToolPath(
        path.replace('HOME', home),
        roots.map((root) => join(home, root)),
        policy,
      );
      return found.replace(home, '~').replaceAll(sep, '/');
    } catch (error) {
      if (!(error instanceof ToolError) || error.code !== 'path_not_allowed') throw error;
      return error.message.replaceAll(sep, '/');
    }
  };
  return { home, paths, ask };
}

test.each([
  ['a.txt', ['attached.pdf', 'project'], '~/project/a.txt'],
  ['a.txt', ['deleted', 'project'], '~/deleted/a.txt'],
  ['a.txt', ['attached.pdf'], OUTSIDE],
  ['HOME/attached.pdf', ['attached.pdf'], '~/attached.pdf'],
  ['HOME/project', ['project'], '~/project'],
  ['..notes.txt', ['project'], '~/project/..notes.txt'],
  ['HOME/project-old/a.txt', ['project'], OUTSIDE],
  ['plans/../../project-old/a.txt', ['project'], OUTSIDE],
  ['/sub_1/out.md', ['project', 'chat'], '~/chat/subagents/sub_1/out.md'],
  ['/subagents/sub_2/out.md', ['project', 'chat'], '~/chat/subagents/sub_2/out.md'],
  ['/sub_1', ['project', 'chat'], '~/chat/subagents/sub_1'],
  ['/sub_1/../../../attached.pdf', ['chat'], OUTSIDE],
  ['~/Dolva/.skills/run.py', ['.'], SKILLS],
  ['data/dolva.json', ['.'], OWN_DATA],
  ['~/data', [], OWN_DATA],
  ['~/anything', [], '~/anything'],
  ['/etc/passwd', [], 'Path is outside your home directory: /etc/passwd'],
])('%s with the roots %j', async (path, roots, expected) => {
  const { ask } = openHome();
  expect((await ask(path, roots)).slice(0, expected.length)).toBe(expected);
});

posixTest('links outside the roots aren’t followed, not even to find out where they lead', async () => {
  const { home, ask } = openHome();
  symlinkSync(join(home, 'Dolva/.skills'), join(home, 'scripts'));
  expect(await ask('HOME/scripts/run.py', ['project'])).toMatch(OUTSIDE);
  expect(await ask('HOME/scripts/run.py', [], { allowHomeFallback: false })).toMatch(
    /^This chat has no project/,
  );
});

test('a chat without a project and roots has no access to files', async () => {
  expect(await openHome().ask('~/a.txt', [], { allowHomeFallback: false })).toMatch(
    /^This chat has no project/,
  );
});

posixTest('a link gives no access to files outside the roots', async () => {
  const { home, ask } = openHome();
  const link = (name: string, target: string) => symlinkSync(join(home, target), join(home, 'project', name));
  link('out', 'project-old');
  link('nothing-yet', 'project-old/new.txt');
  link('inside', 'project/plans');
  link('scripts', 'Dolva/.skills');
  expect(await ask('out/deep/new.txt', ['project'])).toContain(
    `${OUTSIDE} the allowed roots of this chat (${home}/project): ${home}/project/out/deep/new.txt, a link to ${home}/project-old/deep/new.txt`,
  );
  expect(await ask('nothing-yet', ['project'])).toMatch(OUTSIDE);
  expect(await ask('inside/new.txt', ['project'])).toBe('~/project/inside/new.txt');
  expect(await ask('out/new.txt', ['project', 'project-old'])).toBe('~/project/out/new.txt');
  expect(await ask('scripts/run.py', ['project'])).toMatch(SKILLS);
  expect(await ask('scripts/run.py', ['project'], { allowSkills: true })).toBe('~/project/scripts/run.py');
  // A project that is itself opened through a link stays usable.
  symlinkSync(join(home, 'project-old'), join(home, 'project-link'));
  expect(await ask('a.txt', ['project-link'])).toBe('~/project-link/a.txt');
});

test.each<[NodeJS.Platform, string]>([
  ['darwin', SKILLS],
  ['win32', SKILLS],
  // On other systems, the file system treats both names as the same folder.
  ...(process.platform === 'linux' ? [['linux', '~/dolva/.SKILLS/run.py'] as [NodeJS.Platform, string]] : []),
])('the scripts folder is protected in any upper or lower case: %s', async (platform, expected) => {
  expect((await openHome(platform).ask('~/dolva/.SKILLS/run.py', ['.'])).slice(0, expected.length)).toBe(
    expected,
  );
});

test.each([
  ['darwin', '~/Büro/a.txt'],
  ['linux', OUTSIDE],
] as const)(
  'a folder created by Finder is found with either encoding of its umlaut: %s',
  async (platform, expected) => {
    const { ask } = openHome(platform);
    expect((await ask('HOME/B\u00fcro/a.txt', ['Bu\u0308ro'])).slice(0, expected.length)).toBe(expected);
  },
);

test('shows paths relative to the base folder', async () => {
  const { home, paths } = openHome();
  const roots = [join(home, 'project')];
  expect(await paths.displayPath(join(home, 'project/plans/a.pdf'), roots)).toBe(join('plans', 'a.pdf'));
  expect(await paths.displayPath(join(home, 'attached.pdf'), roots)).toBe(join(home, 'attached.pdf'));
  expect(await paths.displayPath(join(home, 'project'), roots)).toBe(join(home, 'project'));
});

test.each([
  ['~', '/home/ada'],
  ['~/plans', '/home/ada/plans'],
  ['~bob/plans', '~bob/plans'],
  ['$HOME//plans', '/home/ada/plans'],
  ['$HOMEWORK', '$HOMEWORK'],
  ['$env:USERPROFILE\\plans', '/home/ada/plans'],
  ['%ROOT(x86)%/%MISSING%', '/opt/%MISSING%'],
  ['plans/100% %ROOT(x86)%.txt', 'plans/100% %ROOT(x86)%.txt'],
])('reads %s as %s', (text, path) => {
  const expanded = expandUserPath(text, '/home/ada', { 'ROOT(x86)': '/opt' });
  expect(expanded.replaceAll(sep, '/')).toBe(path);
});
