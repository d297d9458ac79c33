import { expect, test } from 'vitest';
import { browserBlockReason } from './browserPolicy';

const printed = (value: string) =>
  `\r\nHKEY_LOCAL_MACHINE\\SOFTWARE\\Policies\\Google\\Chrome\r\n    RemoteDebuggingAllowed    REG_DWORD    ${value}\r\n\r\n`;

test.each([
  ['C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe', '0x0', /use Chrome, which displays/],
  ['C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe', '0x1', /^null$/],
  ['C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe', '0x0', /^null$/],
])('reports if an administrator has blocked a browser: %s %s', async (program, value, reason) => {
  const query = async (key: string) =>
    key.startsWith('HKLM') && key.endsWith('Chrome') ? printed(value) : '';
  expect(String(await browserBlockReason(program, query))).toMatch(reason);
});
