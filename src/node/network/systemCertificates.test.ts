import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import tls from 'node:tls';
import { expect, onTestFinished, test, vi } from 'vitest';
import { systemCertificates } from './systemCertificates';

const certificate = (name: string) => `-----BEGIN CERTIFICATE-----\n${name}\n-----END CERTIFICATE-----`;

// Newer versions of Node can read the certificates themselves, and Windows can't run the script below.
test.skipIf('getCACertificates' in tls || process.platform === 'win32')(
  'on macOS, certificates in the user’s keychain are used if the user trusts them',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'dolva-security-'));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const script = `#!/bin/sh
case "$*" in
  *System.keychain) echo '${certificate('office')}' ;;
  *login.keychain-db) echo '${certificate('firewall')}'; echo '${certificate('stranger')}' ;;
  verify-cert*) for file; do :; done; ! grep -q stranger "$file" ;;
esac`;
    writeFileSync(join(folder, 'security'), script);
    chmodSync(join(folder, 'security'), 0o755);
    vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
    onTestFinished(() => void vi.unstubAllEnvs());
    expect(await systemCertificates('darwin', {})).toEqual([certificate('office'), certificate('firewall')]);
  },
);
