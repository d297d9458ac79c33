interface NavigateEvent extends Event {
  readonly destination: { readonly url: string };
}

const STAYS_HERE = /^(?:https?|file|about|data|blob|mailto):/i;

/**
 * For any other address the engine asks whether a program may open it, in a window that nobody sees, and the
 * page takes no more clicks until somebody answers.
 */
export function keepToWeb(): void {
  const { navigation } = globalThis as { navigation?: EventTarget };
  navigation?.addEventListener('navigate', (event) => {
    if (!STAYS_HERE.test((event as NavigateEvent).destination.url)) event.preventDefault();
  });
}
