import { sendToHost } from './sendToHost';

interface NavigateEvent extends Event {
  readonly destination: { readonly url: string };
}

const PAGE_SCHEMES = ['http', 'https', 'file', 'about', 'data', 'blob', 'mailto'];

/**
 * Prevents links and frames from starting other programs, such as `ms-word:`. The browser would ask the user in
 * an invisible window, and the page would not respond to clicks until then.
 */
export function blockPrograms(): void {
  const { navigation } = globalThis as { navigation?: EventTarget };
  navigation?.addEventListener('navigate', (event) => {
    if (!startsProgram((event as NavigateEvent).destination.url)) return;
    event.preventDefault();
    sendToHost('program-blocked');
  });
  // The event doesn't occur for the address with which a frame is created.
  addFramePolicy();
  document.addEventListener('securitypolicyviolation', ({ effectiveDirective, blockedURI }) => {
    if (effectiveDirective === 'frame-src' && startsProgram(blockedURI)) sendToHost('program-blocked');
  });
}

/** `address` may also be a scheme alone, which is all that the browser reports about a blocked frame. */
function startsProgram(address: string): boolean {
  return !PAGE_SCHEMES.includes(address.replace(/:.*/s, '').toLowerCase());
}

/**
 * Allows frames only to show pages. Browsers accept such a policy only from the head of a document, but keep it
 * when the element is removed. It doesn't apply to frames that exist already, so a new document gets a head for a
 * moment, before the browser reads its content.
 */
function addFramePolicy(): void {
  const policy = document.createElement('meta');
  policy.httpEquiv = 'Content-Security-Policy';
  policy.content = `frame-src ${PAGE_SCHEMES.map((scheme) => `${scheme}:`).join(' ')}`;
  if (document.documentElement) {
    document.head?.append(policy);
    policy.remove();
    return;
  }
  const root = document.createElement('html');
  root.append(document.createElement('head'));
  document.append(root);
  document.head?.append(policy);
  root.remove();
}
