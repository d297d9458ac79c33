/** Moves the keyboard focus to the visible document, and to its drawing area if it has one. */
export function focusDocument(): void {
  const panel = document.querySelector<HTMLElement>(
    '[data-pane=document] > * > [role=tabpanel]:not([inert])',
  );
  if (!panel || panel.contains(document.activeElement)) return;
  const drawings = [...panel.querySelectorAll<HTMLElement>('canvas[tabindex="0"]')];
  const drawing = drawings.find((canvas) => !canvas.closest('[inert]'));
  (drawing ?? panel).focus({ preventScroll: true });
}
