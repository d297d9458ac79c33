/**
 * Calls the listeners with which pages report unsaved input. The browser itself only calls them while it closes a
 * page. If the user then wanted to keep the page, the others would already be closed.
 */
export function hasUnsavedInput(): boolean {
  const event = document.createEvent('BeforeUnloadEvent');
  event.initEvent('beforeunload', false, true);
  dispatchEvent(event);
  // Browsers ignore the question of a page that the user hasn't clicked or typed in.
  return (event.defaultPrevented || event.returnValue !== '') && navigator.userActivation.hasBeenActive;
}
