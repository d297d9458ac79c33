type Events = WindowEventMap;

const CAPTURING = Event.CAPTURING_PHASE;

/**
 * Calls the listener after all listeners of the page, and only if none of them has handled the event. Pages stop
 * many events on their way, for example in the controls of a map. The listener is then called where the event
 * ends.
 */
export function afterPage<Type extends keyof Events>(
  type: Type,
  listener: (event: Events[Type]) => void,
): void {
  const last = (event: Event) => {
    const end = event.bubbles ? window : event.target;
    const hasEnded = event.cancelBubble || (event.currentTarget === end && event.eventPhase !== CAPTURING);
    // The type of the event is the one for which this listener is added below.
    if (hasEnded && event.isTrusted && !event.defaultPrevented) listener(event as Events[Type]);
  };
  let latest: Event | null = null;
  // The page has called `stopImmediatePropagation`, so the browser doesn't call `last`.
  addEventListener('dolva-stopped', () => latest && last(latest));
  addEventListener(
    type,
    (event) => {
      latest = event;
      for (const node of event.composedPath()) {
        for (const capture of [true, false]) {
          // The listener that was added last is called last.
          node.removeEventListener(type, last, capture);
          node.addEventListener(type, last, { capture, once: true });
        }
      }
    },
    { capture: true },
  );
}

/** Returns the innermost element of an event, even inside shadow trees. */
export function elementOf(event: Event): Element | null {
  const [inner] = event.composedPath();
  return inner instanceof Element ? inner : null;
}

/** Returns the URL of the link that contains the event's target, or an empty string. */
export function linkOf(event: Event): string {
  const link = event
    .composedPath()
    .find((node) => node instanceof HTMLAnchorElement || node instanceof HTMLAreaElement);
  return link ? (link as HTMLAnchorElement).href : '';
}
