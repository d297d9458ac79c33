/**
 * Long loops await it between their time slices, so that the page answers its user. Timers would do as well, but
 * in a minimised window they come once a second.
 */
export function yieldToEventLoop(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}
