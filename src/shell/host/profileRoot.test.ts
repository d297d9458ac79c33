import { mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect } from 'vitest';
import { posixTest } from '../testing/systems';
import { profileRoot } from './profileRoot';

posixTest('a browser from a snap gets a profile folder that it can write to', () => {
  const folder = mkdtempSync(join(tmpdir(), 'dolva-snap-'));
  const [script, link, plain] = ['chromium-browser', 'browser', 'chrome'].map((name) => join(folder, name));
  writeFileSync(script ?? '', '#!/bin/sh\nexec /snap/bin/chromium "$@"\n');
  symlinkSync('/snap/bin/chromium', link ?? '');
  writeFileSync(plain ?? '', '#!/bin/sh\nexec /opt/chrome "$@"\n');
  const rootFor = (program = '') => profileRoot(program, '/home/ada', '/home/ada/.config/Dolva');
  const open = /^\/home\/ada\/snap\/chromium\/common\/dolva-\w{16}$/;
  for (const program of [script, link, '/snap/bin/chromium']) expect(rootFor(program)).toMatch(open);
  for (const program of [plain, join(folder, 'none')]) {
    expect(rootFor(program)).toBe('/home/ada/.config/Dolva');
  }
  rmSync(folder, { recursive: true });
});
