import { execFileSync } from 'node:child_process';
import { expect, test, vi } from 'vitest';
import { exportRegistry, exportRegistrySync, readRegistry } from './registry';

const KEY = 'HKCU\\Software\\DolvaTest';

test.runIf(process.platform === 'win32')('reads keys with texts in any language', async () => {
  execFileSync('reg', ['add', `${KEY}\\P`, '/v', 'Ort', '/d', 'C:\\Бюро', '/f']);
  execFileSync('reg', ['add', KEY, '/v', 'Allowed', '/t', 'REG_DWORD', '/d', '0', '/f']);
  try {
    const text = await exportRegistry(KEY);
    expect(exportRegistrySync(KEY)).toBe(text);
    expect(text).toContain('\\DolvaTest\\P]');
    expect(text).toContain('"Allowed"=dword:00000000');
    const texts = await readRegistry(async ({ file, args }) => execFileSync(file, args), KEY);
    expect(texts.map((entry) => entry.get('Ort'))).toEqual([undefined, 'C:\\Бюро']);
    expect(await exportRegistry(`${KEY}\\None`)).toBe('');
  } finally {
    execFileSync('reg', ['delete', KEY, '/f']);
  }
});

test('a key counts as missing if no temporary file can be written, so that the app still starts', async () => {
  for (const name of ['TMPDIR', 'TEMP', 'TMP']) vi.stubEnv(name, '/missing');
  vi.spyOn(console, 'warn').mockReturnValue();
  expect(await exportRegistry(KEY, async () => {})).toBe('');
});
