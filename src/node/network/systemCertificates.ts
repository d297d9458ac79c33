import { execFile } from 'node:child_process';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import tls from 'node:tls';
import { promisify } from 'node:util';

const LINUX_FILES = [
  '/etc/ssl/certs/ca-certificates.crt',
  '/etc/pki/tls/certs/ca-bundle.crt',
  '/etc/ssl/ca-bundle.pem',
  '/etc/ssl/cert.pem',
];
const WINDOWS_SCRIPT = [
  'Get-ChildItem Cert:\\LocalMachine\\Root, Cert:\\CurrentUser\\Root | ForEach-Object {',
  "'-----BEGIN CERTIFICATE-----'; [Convert]::ToBase64String($_.RawData, 'InsertLineBreaks');",
  "'-----END CERTIFICATE-----' }",
].join(' ');
const MAC_KEYCHAIN = '/Library/Keychains/System.keychain';
const MAX_OUTPUT_BYTES = 32 * 1024 * 1024;

const run = promisify(execFile);

/**
 * Returns the root certificates that the system trusts in addition to the well-known ones. Offices whose
 * firewall inspects encrypted connections have their own. Returns an empty array if they can't be read.
 */
export async function systemCertificates(
  platform: NodeJS.Platform,
  env: NodeJS.ProcessEnv,
): Promise<readonly string[]> {
  // Newer versions of Node can read the certificates themselves, but find fewer of them on Linux. The cast is
  // necessary because the types are those of the oldest supported version.
  const { getCACertificates } = tls as { getCACertificates?: (type: 'system') => string[] };
  if (getCACertificates && platform !== 'linux') return getCACertificates('system');
  const text = await certificateText(platform, env).catch((error: unknown) => {
    console.warn('[network] the certificates of this system could not be read:', error);
    return '';
  });
  return certificatesIn(text);
}

const certificatesIn = (text: string): readonly string[] =>
  text.match(/-----BEGIN CERTIFICATE-----[^-]+-----END CERTIFICATE-----/g) ?? [];

/**
 * Returns those certificates that the user trusts. The user's keychain also contains others, such as those of
 * other people.
 */
async function trustedOnMac(certificates: readonly string[]): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'dolva-certificates-'));
  try {
    const checked = certificates.map(async (certificate, index) => {
      const file = join(folder, `${index}.pem`);
      await writeFile(file, certificate);
      const args = ['verify-cert', '-l', '-L', '-q', '-c', file];
      return run('security', args, { timeout: 20_000 }).then(
        () => certificate,
        () => '',
      );
    });
    return (await Promise.all(checked)).join('');
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

async function certificateText(platform: NodeJS.Platform, env: NodeJS.ProcessEnv): Promise<string> {
  const options = { maxBuffer: MAX_OUTPUT_BYTES, timeout: 20_000, windowsHide: true };
  if (platform === 'win32') {
    return (
      await run('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', WINDOWS_SCRIPT], options)
    ).stdout;
  }
  if (platform === 'darwin') {
    const inKeychain = (path: string) => run('security', ['find-certificate', '-a', '-p', path], options);
    const own = join(homedir(), 'Library', 'Keychains', 'login.keychain-db');
    const [everyones, users] = await Promise.all([
      inKeychain(MAC_KEYCHAIN),
      inKeychain(own).catch(() => ({ stdout: '' })),
    ]);
    return everyones.stdout + (await trustedOnMac(certificatesIn(users.stdout)));
  }
  for (const file of env.SSL_CERT_FILE ? [env.SSL_CERT_FILE] : LINUX_FILES) {
    const text = await readFile(file, 'utf8').catch(() => null);
    if (text !== null) return text;
  }
  return '';
}
