import { PAGE_SCHEMES, startsProgram } from '../shared/pageSchemes';
import { sendToHost } from './sendToHost';

interface NavigateEvent extends Event {
  readonly destination: { readonly url: string };
}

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
