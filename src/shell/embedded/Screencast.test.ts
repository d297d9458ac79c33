import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PageSessions } from './PageSessions';
import { Screencast } from './Screencast';

const SURFACE = { width: 10, height: 10, scale: 2, isDark: false };
let asked: string[];
let sent: number;
let isRefused: boolean;
let screencast: Screencast;

beforeEach(() => {
  vi.useFakeTimers();
  asked = [];
  sent = 0;
  isRefused = false;
  const tell = (method: string, params?: { readonly format?: string; readonly sessionId?: number }) =>
    void asked.push(
      `${method.replace(/Page\.|Screencast|screencast/g, '')} ${params?.format ?? params?.sessionId ?? ''}`,
    );
  const send = (...args: Parameters<typeof tell>) => {
    tell(...args);
    return isRefused ? Promise.reject(new Error('Not attached to an active page')) : Promise.resolve();
  };
  // The code under test uses only these methods.
  screencast = new Screencast({ tell, send } as unknown as PageSessions, () => {
    sent += 1;
  });
});

afterEach(() => {
  vi.useRealTimers();
});

const take = (bytes: number, sessionId: number) =>
  screencast.take({ data: Buffer.alloc(bytes).toString('base64'), sessionId });

test('the next frame is requested after the previous one was drawn, and none while the page is hidden', () => {
  screencast.fit(SURFACE);
  screencast.show(true);
  expect(asked.splice(0)).toEqual(['stop ', 'stop ', 'start png']);
  take(20, 7);
  expect([sent, asked]).toEqual([1, []]);
  screencast.drawn();
  expect(asked.splice(0)).toEqual(['FrameAck 7']);
  screencast.show(false);
  expect(asked).toEqual(['stop ']);
});

test('a start that the browser refuses is repeated while the page is shown', async () => {
  isRefused = true;
  screencast.fit(SURFACE);
  screencast.show(true);
  asked = [];
  await vi.advanceTimersByTimeAsync(300);
  expect(asked.splice(0)).toEqual(['stop ', 'start png']);
  screencast.show(false);
  asked = [];
  await vi.advanceTimersByTimeAsync(1000);
  expect(asked).toEqual([]);
});

test('a moving photo is compressed, and sent lossless when it stops', () => {
  screencast.fit(SURFACE);
  screencast.show(true);
  asked = [];
  take(20, 1);
  vi.advanceTimersByTime(40);
  take(20, 1);
  expect(asked).toEqual([]);
  vi.advanceTimersByTime(40);
  take(390, 1);
  expect(asked.splice(0)).toEqual(['stop ', 'start jpeg']);
  for (let frame = 0; frame < 9; frame += 1) {
    vi.advanceTimersByTime(40);
    take(50, 2);
  }
  expect(asked).toEqual([]);
  vi.advanceTimersByTime(300);
  expect(asked).toEqual(['stop ', 'start png']);
});
