import type { Stop } from '../../../shared/lifecycle';

/**
 * Reports a choice from a drop-down list only after Enter, Tab or a click on an entry, and otherwise shows the
 * previous entry again. On Windows and Linux, Chromium also chooses the marked entry when the user leaves an
 * open list with Escape or clicks elsewhere. Beside a drawing, each choice changes the model.
 */
export function guardChoices(isGuarded: (list: HTMLSelectElement) => boolean): Stop {
  /** Index of the entry that was chosen before the list was opened. */
  let previous = -1;
  /** The list whose choice hasn't been reported yet. */
  let held: HTMLSelectElement | null = null;

  const remember = ({ target }: Event) => {
    if (target instanceof HTMLSelectElement) previous = target.selectedIndex;
  };
  const hold = (event: Event) => {
    const { target } = event;
    if (!event.isTrusted || !(target instanceof HTMLSelectElement) || !isGuarded(target)) return;
    event.stopImmediatePropagation();
    if (held) return;
    held = target;
    // Chromium dispatches the click of a real choice in the same task.
    setTimeout(() => {
      if (held) held.selectedIndex = previous;
      held = null;
    });
  };
  const report = ({ target }: Event) => {
    if (!held || target !== held) return;
    held = null;
    for (const type of ['input', 'change']) target.dispatchEvent(new Event(type, { bubbles: true }));
  };

  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  for (const type of ['pointerdown', 'keydown']) window.addEventListener(type, remember, options);
  for (const type of ['input', 'change']) window.addEventListener(type, hold, options);
  window.addEventListener('click', report, options);
  return () => listening.abort();
}
