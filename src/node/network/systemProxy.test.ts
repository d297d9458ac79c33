import { expect, test } from 'vitest';
import { createProxyFinder } from './systemProxy';

const registry = (...values: readonly string[]) =>
  [
    '',
    'HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings',
    '    User Agent    REG_SZ    Mozilla/4.0 (compatible; MSIE 8.0; Win32)',
    ...values.map((value) => `    ${value}`),
    '',
    'HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings\\Zones',
  ].join('\r\n');
const OFFICE = registry(
  'ProxyEnable    REG_DWORD    0x1',
  'ProxyServer    REG_SZ    proxy.office:8080',
  'ProxyOverride    REG_SZ    10.*;*.intern;<local>',
);
const OFF = registry('ProxyEnable    REG_DWORD    0x0', 'ProxyServer    REG_SZ    proxy.office:8080');
const EACH = registry(
  'ProxyEnable    REG_DWORD    0x1',
  'ProxyServer    REG_SZ    http=one:80;https=two:443',
);
const SCRIPT = registry(
  'ProxyEnable    REG_DWORD    0x0',
  'AutoConfigURL    REG_SZ    http://wpad.office/p.pac',
);
const MAC = `<dictionary> {
  ExceptionsList : <array> {
    0 : *.local
    1 : nas.intern
  }
  ExcludeSimpleHostnames : 1
  HTTPEnable : 0
  HTTPSEnable : 1
  HTTPSPort : 3128
  HTTPSProxy : proxy.office
}
`;

test.each([
  ['win32', OFFICE, 'https://service.example', 'http://proxy.office:8080/'],
  ['win32', OFFICE, 'https://10.1.2.3', undefined],
  ['win32', OFFICE, 'https://nas.intern', undefined],
  ['win32', OFFICE, 'http://server', undefined],
  ['win32', OFF, 'https://service.example', undefined],
  ['win32', EACH, 'https://service.example', 'http://two:443/'],
  ['win32', SCRIPT, 'https://service.example', 'http://chosen:8080/'],
  ['win32', SCRIPT, 'https://direct.example', undefined],
  ['win32', '', 'https://service.example', undefined],
  ['darwin', MAC, 'https://service.example', 'http://proxy.office:3128/'],
  ['darwin', MAC, 'http://service.example', undefined],
  ['darwin', MAC, 'https://nas.intern', undefined],
  ['darwin', MAC, 'https://server', undefined],
] as const)('finds the proxy in the settings of %s: %#', async (platform, printed, address, proxy) => {
  const find = createProxyFinder(platform, {}, async (file, _args, env) => {
    if (file !== 'powershell.exe') return printed;
    return `${env?.DOLVA_TARGET?.includes('direct') ? env.DOLVA_TARGET : 'http://chosen:8080/'}\r\n`;
  });
  expect((await find(new URL(address))).proxy?.href).toBe(proxy && new URL(proxy).href);
});

test('Windows detects a proxy without settings only after a direct connection has failed', async () => {
  const asked: string[] = [];
  const find = createProxyFinder('win32', {}, async (file, _args, env) => {
    if (file !== 'powershell.exe') return OFF;
    asked.push(env?.DOLVA_TARGET ?? '');
    return 'http://detected:8080/\r\n';
  });
  const { proxy, detect } = await find(new URL('https://one.example'));
  expect([proxy, asked]).toEqual([null, []]);
  expect((await detect?.())?.host).toBe('detected:8080');
  // Later connections don't have to fail first.
  expect((await find(new URL('https://two.example'))).proxy?.host).toBe('detected:8080');
  expect(asked).toEqual(['https://one.example/', 'https://two.example/']);
});

test('doesn’t read the system settings if the environment names a proxy, or for local addresses', async () => {
  const refuse = async () => {
    throw new Error('The system was asked.');
  };
  const find = createProxyFinder('win32', { HTTPS_PROXY: 'http://named:1' }, refuse);
  expect((await find(new URL('https://service.example'))).proxy?.host).toBe('named:1');
  const toItself = await createProxyFinder('win32', {}, refuse)(new URL('http://dolva.localhost:4000'));
  expect(toItself.proxy).toBeNull();
});

test('explains what to do if a Mac uses a proxy script', async () => {
  const printed = MAC.replace('HTTPSEnable : 1', 'ProxyAutoConfigEnable : 1').replace(
    'HTTPSPort : 3128',
    'ProxyAutoConfigURLString : http://wpad.office/p.pac',
  );
  const find = createProxyFinder('darwin', {}, async () => printed);
  expect(await find(new URL('https://service.example'))).toEqual({
    proxy: null,
    advice: expect.stringContaining('http://wpad.office/p.pac'),
  });
});
