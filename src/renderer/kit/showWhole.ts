/** As the `ref` of what unfolds in a scrolled place: brings all of it into view, or its beginning. */
export function showWhole(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'nearest' });
}
