const POLICY = 'RemoteDebuggingAllowed';

/** Registry keys in which Windows administrators configure each browser, keyed by its program file. */
const POLICY_KEYS: Readonly<Record<string, readonly [name: string, key: string] | undefined>> = {
  'chrome.exe': ['Chrome', 'Google\\Chrome'],
  'msedge.exe': ['Edge', 'Microsoft\\Edge'],
};

/**
 * Returns the reason why the browser can't show our windows, or null. If this policy forbids remote
 * debugging, the browser opens an empty window that can't be controlled, or none.
 */
export async function browserBlockReason(
  program: string,
  exportKey: (key: string) => Promise<string>,
): Promise<string | null> {
  const [name, key] = POLICY_KEYS[program.split('\\').at(-1)?.toLowerCase() ?? ''] ?? [];
  if (name === undefined) return null;
  const roots = ['HKLM', 'HKCU'].map((root) => exportKey(`${root}\\SOFTWARE\\Policies\\${key}`));
  const isForbidden = (await Promise.all(roots)).some((text) => {
    // The first section is the key itself. Keys below it contain mere recommendations.
    const [, own = ''] = text.split(/^\[/m);
    return own.includes(`"${POLICY}"=dword:00000000`);
  });
  if (!isForbidden) return null;
  return `An administrator of this computer has forbidden other programs to use ${name}, which displays Dolva’s window. Ask them to allow it (policy “${POLICY}”), or install another browser: Chrome, Edge or Chromium.`;
}
