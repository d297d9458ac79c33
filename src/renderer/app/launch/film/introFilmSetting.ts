/** Whether this window shows the film. The core sets this in the window's URL. */
export function introFilmEnabled(): boolean {
  return new URLSearchParams(location.search).get('intro') !== '0';
}

/** Records that the film was shown, so that this window after a reload and windows opened later skip it. */
export function markOnboardingCompleted(): void {
  void dolva.store.set('onboarding.completed', true);
  const address = new URL(location.href);
  address.searchParams.set('intro', '0');
  history.replaceState(history.state, '', address);
}
