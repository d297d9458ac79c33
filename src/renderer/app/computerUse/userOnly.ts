import { isInTextField } from '../../kit/commands/keys';

/**
 * Time in ms after a press of the agent for which its clicks are still ignored. The browser may carry out a
 * press late.
 */
const LATE_PRESS_MS = 500;
/** Longer than any press. Ends the pause if the message about the end of a press gets lost. */
const LONGEST_PRESS_MS = 30_000;

const INPUTS = ['pointerdown', 'pointerup', 'mousedown', 'mouseup', 'click', 'keydown', 'keyup'] as const;

/** Whether an event only changes a text. The agent can't type by pressing, and no text of the user may be lost. */
const isTyping = (event: Event): boolean =>
  event instanceof KeyboardEvent && event.key !== 'Enter' && isInTextField(event.target as Element);

/**
 * Ignores clicks and keys on elements with the attribute `data-user-only` while the agent presses a control in
 * one of Dolva's windows. Otherwise, the agent could approve its own requests. The page can't tell these
 * presses from those of the user, because screen readers press in the same way.
 */
export function ignoreAnswersOfAgent(): void {
  let ignoredUntil = 0;
  let pressId = 0;
  dolva.computer.onOwnPress((id, phase) => {
    pressId = id;
    ignoredUntil = performance.now() + (phase === 'begin' ? LONGEST_PRESS_MS : LATE_PRESS_MS);
    if (phase === 'begin') dolva.computer.readyForOwnPress(id);
  });
  const ignore = (event: Event) => {
    if (performance.now() >= ignoredUntil) return;
    if (!(event.target instanceof Element && event.target.closest('[data-user-only]'))) return;
    if (isTyping(event)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    dolva.computer.ignoredOwnPress(pressId);
  };
  for (const type of INPUTS) window.addEventListener(type, ignore, { capture: true });
}
