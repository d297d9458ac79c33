/**
 * Scrolls an element into view when it appears. Use it as the `ref` of an element that expands or is selected
 * inside a scrolling one.
 */
export function showWhole(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'nearest' });
}
