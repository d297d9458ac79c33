import { request } from 'node:http';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Door } from '../door/Door';
import { VisitorWindow } from './VisitorWindow';

let door: Door;
beforeEach(async () => {
  const facts = {
    platform: 'linux',
    frame: 'system',
    asksBeforeClose: false,
    settings: async () => ({}),
  } as const;
  door = await Door.open({ wantedPort: 0, pageFolders: [], facts });
});
afterEach(() => door.close());

function visit(address: string): Promise<number | undefined> {
  const { pathname, search, host } = new URL(address);
  const options = { host: '127.0.0.1', port: door.port, path: pathname + search, headers: { host } };
  return new Promise((resolve) => {
    request(options, (response) => resolve(response.resume().statusCode)).end();
  });
}

test('using an expired address prints a new one in the terminal', async () => {
  const printed = vi.spyOn(console, 'log').mockImplementation(() => {});
  const latest = () => /http:\S+/.exec(String(printed.mock.lastCall))?.[0] ?? '';
  const page = door.addPage({ open: () => {}, answer: async () => null });
  const window = new VisitorWindow(door, page, {
    bounds: { width: 1, height: 1 },
    minWidth: 0,
    minHeight: 0,
    background: '',
    title: '',
    iconPath: null,
    frame: 'none',
  });
  window.openPage('intro=0');
  const first = latest();
  expect(await visit(first)).toBe(303);
  expect(await visit(first)).toBe(403);
  expect(latest()).not.toBe(first);
  expect(await visit(latest())).toBe(303);
});
