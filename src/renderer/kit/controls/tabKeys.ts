import type { KeyboardEvent } from 'react';

const STEPS: Readonly<Record<string, (at: number, count: number) => number>> = {
  ArrowLeft: (at, count) => (at + count - 1) % count,
  ArrowRight: (at, count) => (at + 1) % count,
  Home: () => 0,
  End: (_at, count) => count - 1,
};

/**
 * Moves the focus between the tabs of a list, which are a single stop of the Tab key. Returns the newly
 * focused tab, or null if the key doesn't move the focus.
 */
export function moveBetweenTabs(event: KeyboardEvent<HTMLElement>): HTMLElement | null {
  const step = STEPS[event.key];
  const list = event.currentTarget.closest('[role=tablist]');
  if (!step || !list || event.ctrlKey || event.metaKey || event.altKey) return null;
  const tabs = [...list.querySelectorAll<HTMLElement>('[role=tab]')];
  const next = tabs[step(tabs.indexOf(event.currentTarget), tabs.length)];
  event.preventDefault();
  next?.focus();
  return next ?? null;
}
