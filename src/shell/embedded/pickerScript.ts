/**
 * Replaces `showPicker` of a web page's fields, because the browser would open the picker in an invisible window.
 * Runs among the page's own scripts, and passes the request on to the guest script with an event. The guest
 * script cancels the event if the app shows the picker.
 */
export const PICKER_SCRIPT = `(() => {
  for (const { prototype } of [HTMLInputElement, HTMLSelectElement]) {
    const { showPicker } = prototype;
    prototype.showPicker = function () {
      const request = new Event('dolva-show-picker', { bubbles: true, cancelable: true, composed: true });
      // Without a click or key press before, the browser's own function throws the right error.
      if (!navigator.userActivation.isActive || this.dispatchEvent(request)) showPicker.call(this);
    };
  }
})()`;
