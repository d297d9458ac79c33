import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { posixTest } from '../../../shell/testing/systems';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import { ended } from '../../os/testing/recordPrograms';
import { addonManagerPrefs, createAddonList } from './addonList';
import { macPrograms } from './testing/macPrograms';

const DOMAIN = 'com.graphisoft.AC-ARM 28.0.0 INT R1';
const OURS = "/Users/a b/it's/plugins/archicad";
const ENTRY = 'lan.null2:///Users/a%20b/it%27s/plugins/archicad/new.bundle';

function listing(entries: readonly string[], more = '') {
  const include = entries.map((entry, index) => `<key>#${index + 1}.</key><string>${entry}</string>`);
  const count = `<key>Include Number</key><integer>${entries.length}</integer>`;
  return `<key>Add-On Manager</key><dict>${more}<key>Include</key><dict>${count}${include.join('')}</dict></dict>`;
}

posixTest('the new add-on replaces earlier ones in the list, and everything else stays', async () => {
  const earlier = 'lan.null2:///Users/a%20b/it%27s/plugins/archicad/dolva-1/old.bundle';
  const others = ['lan.null2:///Lib/A%26B.bundle', 'odd', 'lan.null2://%', `${earlier}/../../../../x`];
  const more = '<key>Own &amp; odd</key><array><real>1.5</real><string>&lt;a&gt;</string></array>';
  const preferences = new Map([[DOMAIN, listing([earlier, ...others], more)]]);
  const { runProcess, listOf } = macPrograms(preferences);
  const list = createAddonList(runProcess);

  expect(await list.listInAddonManager(DOMAIN, `${OURS}/new.bundle`, OURS)).toBe(true);
  expect(listOf(DOMAIN)).toMatchObject({
    'Own & odd': [1.5, '<a>'],
    'Default Location': '%DEFAULT%',
    'Use Default Location': true,
    Disable: { 'Disable Number': 0 },
    'Manager Dialog': { HideLoadedAddons: true, HorizontalSize: 610 },
    Include: { 'Include Number': 5, '#1.': others[0], '#4.': others[3], '#5.': ENTRY },
  });
  expect(await list.listInAddonManager(DOMAIN, `${OURS}/new.bundle`, OURS)).toBe(false);
  expect(await list.isListedInAddonManager(DOMAIN, `${OURS}/new.bundle`)).toBe(true);

  expect(await list.unlistAddonManager(DOMAIN, OURS)).toBe(true);
  expect(listOf(DOMAIN)?.Include).toMatchObject({ 'Include Number': 4, '#4.': others[3] });
  expect(await list.addonListHasEntriesIn(DOMAIN, OURS)).toBe(false);
  expect(await list.unlistAddonManager(DOMAIN, OURS)).toBe(false);
});

posixTest('creates a list if the preferences have none', async () => {
  const { runProcess, listOf } = macPrograms();
  const list = createAddonList(runProcess);
  expect(await list.unlistAddonManager(DOMAIN, OURS)).toBe(false);
  expect(await list.listInAddonManager(DOMAIN, `${OURS}/new.bundle`, OURS)).toBe(true);
  expect(listOf(DOMAIN)?.Include).toEqual({ 'Include Number': 1, '#1.': ENTRY });
});

test.each([
  ['defaults', ended('', ' no such domain\n', 1), `settings (${DOMAIN}): no such domain`],
  ['defaults', ended('', '', 3), 'defaults exited with 3'],
  ['plutil', ended('[]'), 'is not a dictionary.'],
  ['plutil', ended('', 'out of memory', 1), 'out of memory'],
])('never overwrites a list that %s can’t read', async (program, answer, reason) => {
  const preferences = new Map([[DOMAIN, listing(['lan.null2:///Lib/A.bundle'])]]);
  const mac = macPrograms(preferences);
  const before = preferences.get(DOMAIN);
  const list = createAddonList(async (options) =>
    options.file === program ? answer : mac.runProcess(options),
  );
  await expect(list.listInAddonManager(DOMAIN, `${OURS}/new.bundle`, OURS)).rejects.toThrow(reason);
  expect(preferences.get(DOMAIN)).toBe(before);
});

test('never overwrites a list with values that JSON can’t represent', async () => {
  const preferences = new Map([[DOMAIN, listing([], '<key>At</key><date>2024-01-01T00:00:00Z</date>')]]);
  const list = createAddonList(macPrograms(preferences).runProcess);
  await expect(list.unlistAddonManager(DOMAIN, OURS)).rejects.toThrow('holds values Dolva does not read.');
});

test('finds the preferences of an Archicad by its folder', async () => {
  const folder = temporaryFolder();
  const preferences = join(folder, 'Preferences');
  mkdirSync(preferences);
  expect(await addonManagerPrefs(folder, preferences)).toBeNull();
  const about = '<a><cpuarchitecture>ARM64</cpuarchitecture><prefspostfix> 28.0.0 INT R1 </prefspostfix></a>';
  writeFileSync(join(folder, 'ProductVersion.xml'), about);
  expect(await addonManagerPrefs(folder, preferences)).toBe(DOMAIN);
  const keep = (domain: string) => writeFileSync(join(preferences, `${domain}.plist`), '');
  keep('com.graphisoft.AC viewer 28.0.0 INT R1');
  keep('com.graphisoft.AC 28.0.0 INT R1');
  expect(await addonManagerPrefs(folder, preferences)).toBe('com.graphisoft.AC 28.0.0 INT R1');
  keep(DOMAIN);
  expect(await addonManagerPrefs(folder, preferences)).toBe(DOMAIN);
});
