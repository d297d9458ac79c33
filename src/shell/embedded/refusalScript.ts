/**
 * Refuses passkeys and screen sharing. The browser would ask about them in an invisible window, and the page would not
 * respond to clicks until then. Runs among the page's own scripts, and tells the guest script with an event.
 */
export const REFUSAL_SCRIPT = `(() => {
  const refuse = (type, name, event, isRefused = () => true) => {
    // Undefined on pages without encryption.
    const own = type?.prototype[name];
    if (!own) return;
    type.prototype[name] = function (options) {
      if (!isRefused(options)) return own.call(this, options);
      dispatchEvent(new Event(event));
      return Promise.reject(new DOMException('This browser can’t ask the user.', 'NotAllowedError'));
    };
  };
  refuse(globalThis.MediaDevices, 'getDisplayMedia', 'dolva-screen-refused');
  // Windows itself asks for passkeys, in a visible window.
  if (navigator.platform.startsWith('Win')) return;
  // Passkeys that a page only suggests in its fields open no window.
  const isPasskey = (options) => options?.publicKey && options.mediation !== 'conditional';
  for (const name of ['get', 'create']) {
    refuse(globalThis.CredentialsContainer, name, 'dolva-passkey-refused', isPasskey);
  }
})()`;
