/** The core decides by the window's address whether it shows the film. */
export function introFilmEnabled(): boolean {
  return new URLSearchParams(location.search).get('intro') !== '0';
}

/** Windows opened from now on come without the film. */
export function markOnboardingCompleted(): void {
  void dolva.store.set('onboarding.completed', true);
}
