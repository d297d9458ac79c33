import { expect, test, vi } from 'vitest';
import { type EarlierSteps, ThreadScroll } from './ThreadScroll';

/** Opens a thread of 1,000 pixels in a view of 400, scrolled to its end. */
function openThread(findEarlier: () => EarlierSteps | null = () => null) {
  const box = { scrollTop: 600, scrollHeight: 1000, clientHeight: 400, scrollTo: vi.fn() };
  const thread = new ThreadScroll(box, findEarlier, {
    onPinned: () => undefined,
    onScrolled: () => undefined,
  });
  const scrollTo = (top: number) => {
    box.scrollTop = top;
    thread.scrolled(true);
  };
  scrollTo(600);
  return { box, thread, scrollTo };
}

test('follows the end until the user scrolls 80 pixels away', () => {
  const { thread, scrollTo } = openThread();
  const followsAt = (top: number) => {
    scrollTo(top);
    return thread.follows();
  };
  expect([521, 520, 560].map(followsAt)).toEqual([true, false, true]);
});

test('new text and a smaller window do not count as scrolling away', () => {
  const { box, thread } = openThread();
  box.scrollHeight = 1300;
  thread.scrolled(true);
  box.clientHeight = 250;
  thread.scrolled(true);
  expect(thread.resized()).toBe(true);
});

test('collapsing steps followed by new text do not count as scrolling away', () => {
  const { box, thread } = openThread();
  thread.resized();
  Object.assign(box, { scrollHeight: 700, scrollTop: 300 });
  thread.resized();
  box.scrollHeight = 1200;
  thread.scrolled(false);
  expect([box.scrollTop, thread.follows()]).toEqual([1200, true]);
  // A move without user input or shorter text, as when a screen reader goes through the thread.
  box.scrollTop = 100;
  thread.scrolled(false);
  expect([box.scrollTop, thread.follows()]).toEqual([100, false]);
});

test('a chat that opens stays at its end while the heights of its messages are still changing', () => {
  const { box, thread } = openThread();
  Object.assign(box, { scrollHeight: 400, scrollTop: 0 });
  thread.resized();
  box.scrollHeight = 900;
  thread.scrolled(false);
  expect([box.scrollTop, thread.follows()]).toEqual([900, true]);
});

test('a search in the page can scroll up after the text has become shorter', () => {
  const { box, thread } = openThread();
  thread.resized();
  box.scrollHeight = 999;
  thread.resized();
  box.scrollTop = 100;
  thread.scrolled(false);
  expect([box.scrollTop, thread.follows()]).toEqual([100, false]);
});

test('already follows the end while scrolling towards it', () => {
  const { thread, scrollTo } = openThread();
  scrollTo(100);
  thread.pin('smooth');
  scrollTo(300);
  expect(thread.resized()).toBe(true);
  thread.wheeled(-10);
  scrollTo(290);
  expect(thread.follows()).toBe(false);
});

test('earlier steps are added above the visible text, and more only after scrolling further up', async () => {
  let shift = 0;
  const load = vi.fn(async () => {
    shift = 500;
    box.scrollHeight += shift;
  });
  const { box, thread, scrollTo } = openThread(() => ({ load, shift: () => shift }));
  scrollTo(550);
  expect(thread.follows()).toBe(false);
  await vi.waitFor(() => expect(box.scrollTop).toBe(1050));
  scrollTo(1040);
  expect(load).toHaveBeenCalledTimes(1);
  scrollTo(1020);
  expect(load).toHaveBeenCalledTimes(2);
});

test('an empty page does not prevent the next one from loading', async () => {
  const load = vi.fn(async () => undefined);
  const { thread, scrollTo } = openThread(() => ({ load, shift: () => 0 }));
  scrollTo(0);
  await Promise.resolve();
  thread.wheeled(-10);
  expect(load).toHaveBeenCalledTimes(2);
});
