/**
 * Lets the page respond between the slices of a long loop. Timers would be too slow, because they run only
 * once a second in a minimised window.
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
