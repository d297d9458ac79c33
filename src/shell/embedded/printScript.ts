/**
 * Replaces the print function of a web page, because the browser would open its print dialog in an invisible
 * window and then refuse to print the page in any other way. Runs among the page's own scripts, and passes the
 * request on to the guest script with an event.
 *
 * Real print functions return only after the user has printed. Many print views then close themselves, so the
 * page also stays open until it is printed.
 */
export const PRINT_SCRIPT = `(() => {
  const close = window.close.bind(window);
  let isPrinting = false;
  let isClosing = false;
  const ask = () => dispatchEvent(new Event('dolva-print'));
  const printed = () => {
    isPrinting = false;
    if (isClosing) close();
  };
  window.print = () => {
    isPrinting = true;
    addEventListener('dolva-printed', printed, { once: true });
    ask();
    // The guest script may first have to add its listeners again.
    addEventListener('dolva-listening', ask, { once: true });
  };
  window.close = () => {
    if (isPrinting) isClosing = true;
    else close();
  };
})()`;
