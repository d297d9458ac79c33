/** A dialog keeps the page behind it out of reach, and with it the page's shortcuts. */
export function isInDialog({ target }: Event): boolean {
  return target instanceof Element && target.closest('[data-slot=dialog-content]') !== null;
}
