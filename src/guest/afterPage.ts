type Events = WindowEventMap;

/** Calls the listener after all listeners of the page, and only if none of them has handled the event. */
export function afterPage<Type extends keyof Events>(
  type: Type,
  listener: (event: Events[Type]) => void,
): void {
  const last = (event: Events[Type]) => {
    if (event.isTrusted && !event.defaultPrevented) listener(event);
  };
  addEventListener(
    type,
    () => {
      // The listener that was added last is called last.
      removeEventListener(type, last);
      addEventListener(type, last, { once: true });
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
