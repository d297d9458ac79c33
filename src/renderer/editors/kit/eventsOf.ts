/** Returns a function that limits a listener to the events of one document. */
export const eventsOf =
  (src: string) =>
  <Event extends { readonly path: string }>(take: (event: Event) => void) =>
  (event: Event): void => {
    if (event.path === src) take(event);
  };
