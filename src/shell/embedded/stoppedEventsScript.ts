/**
 * Tells the guest script that a listener of the web page has called `stopImmediatePropagation`, which also skips
 * the guest script's own listener. Runs among the page's own scripts.
 */
export const STOPPED_EVENTS_SCRIPT = `(() => {
  const { stopImmediatePropagation } = Event.prototype;
  Event.prototype.stopImmediatePropagation = function () {
    stopImmediatePropagation.call(this);
    // Runs when the listener has returned, because it may still prevent the default action.
    queueMicrotask(() => dispatchEvent(new Event('dolva-stopped')));
  };
})()`;
