type Events = WindowEventMap;

/** Hears what the user does once all of the page's own listeners have, and only if none of them took it. */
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
      // Whoever is added last is called last.
      removeEventListener(type, last);
      addEventListener(type, last, { once: true });
    },
    { capture: true },
  );
}

/** The innermost element under the event, in whatever shadow tree. */
export function elementOf(event: Event): Element | null {
  const [inner] = event.composedPath();
  return inner instanceof Element ? inner : null;
}

/** The link that the event is on. */
export function linkOf(event: Event): string {
  const link = event
    .composedPath()
    .find((node) => node instanceof HTMLAnchorElement || node instanceof HTMLAreaElement);
  return link ? (link as HTMLAnchorElement).href : '';
}
