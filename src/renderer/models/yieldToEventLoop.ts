/** Long loops await it between their time slices, so that the page answers its user. */
export function yieldToEventLoop(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve));
}
