interface NavigateEvent extends Event {
  readonly destination: { readonly url: string };
}

const STAYS_HERE = /^(?:https?|file|about|data|blob|mailto):/i;

/**
 * Blocks links that open other programs. The browser would ask the user in an invisible window, and the page
 * would not respond to clicks until then.
 */
export function blockProgramLinks(): void {
  const { navigation } = globalThis as { navigation?: EventTarget };
  navigation?.addEventListener('navigate', (event) => {
    if (!STAYS_HERE.test((event as NavigateEvent).destination.url)) event.preventDefault();
  });
}
