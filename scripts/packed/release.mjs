import { createHash, createPrivateKey, createPublicKey, sign } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

const { env } = process;

/**
 * Returns the publisher's private key, or null. Passes the public key to the build, so that the app accepts
 * updates signed with this key.
 */
export function takeReleaseKey() {
  if (!env.DOLVA_RELEASE_KEY) return null;
  const key = createPrivateKey(readFileSync(env.DOLVA_RELEASE_KEY));
  if (key.asymmetricKeyType !== 'ed25519') throw new Error('DOLVA_RELEASE_KEY must name an Ed25519 key.');
  env.DOLVA_UPDATE_KEY = createPublicKey(key).export({ format: 'der', type: 'spki' }).toString('base64');
  return key;
}

/** Writes `latest.json` next to the program, from which running apps learn about the release. */
export function signRelease(program, version, key) {
  const sha256 = createHash('sha256').update(readFileSync(program)).digest('hex');
  const signature = sign(null, Buffer.from(`${version} ${sha256}`), key).toString('base64');
  const latest = join(dirname(program), 'latest.json');
  writeFileSync(
    latest,
    `${JSON.stringify({ version, file: basename(program), sha256, signature }, null, 2)}\n`,
  );
  return latest;
}
