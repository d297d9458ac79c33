import { expect, test } from 'vitest';
import { browserBlockReason } from './browserPolicy';

const exported = (value: string) =>
  `[HKEY_LOCAL_MACHINE\\SOFTWARE\\Policies\\Google\\Chrome]\r\n"RemoteDebuggingAllowed"=dword:0000000${value}\r\n\r\n`;

test.each([
  ['C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe', '0', /use Chrome, which displays/],
  ['C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe', '1', /^null$/],
  ['C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe', '0', /^null$/],
])('reports if an administrator has blocked a browser: %s %s', async (program, value, reason) => {
  const exportKey = async (key: string) =>
    key.startsWith('HKLM') && key.endsWith('Chrome') ? exported(value) : '';
  expect(String(await browserBlockReason(program, exportKey))).toMatch(reason);
});
