import type { GuestClick } from '../../shared/guestWire';
import type { WebView } from '../../shell/browser';
import type { DesktopShell, ShellPage } from '../../shell/shell';
import { browserContextMenu } from './contextMenu';
import { becomesTab, isFileAddress, isMailAddress, isOwnDocument, mayEmbed, mayNavigate } from './rules';
import { setupBrowserSession } from './session';
import { browserShortcutOf, runBrowserShortcut } from './shortcuts';

export interface GuardFacts {
  readonly shell: Pick<DesktopShell, 'browser' | 'system'>;
  readonly platform: NodeJS.Platform;
  readonly webSearch: string;
}

function openAsBrowserTab(page: ShellPage, address: string): void {
  if (!page.destroyed && becomesTab(address)) page.push('BROWSER_OPEN_TAB', address);
}

/** Restricts what web pages in the built-in browser can do. `start` has an effect only once. */
export function createBrowserGuards(facts: GuardFacts) {
  const { browser } = facts.shell;
  let isInstalled = false;
  return {
    start(): void {
      if (isInstalled || !browser) return;
      isInstalled = true;
      setupBrowserSession(browser);
      browser.onEmbed.on((address, question) => {
        if (!mayEmbed(address)) question.refuse();
      });
      browser.onViewCreated.on((view) => guardBrowserContents(view, facts));
    },
  };
}

function guardBrowserContents(view: WebView, { shell, platform, webSearch }: GuardFacts): void {
  const { host } = view;
  const openInSystem = (address: string) => {
    shell.system.openAddress(address).catch((error: unknown) => {
      console.warn('[browser] no program could open the address:', error);
    });
  };
  view.onNewWindowRefused.on((address, askedBy, opened) => {
    // Otherwise, a web site could open files of this machine or its network.
    const isAllowed = !isFileAddress(address) || isFileAddress(askedBy);
    if (!opened) {
      if (isAllowed) openAsBrowserTab(host, address);
    } else if (isAllowed && !host.destroyed && (becomesTab(address) || isOwnDocument(address))) {
      host.push('BROWSER_OPEN_TAB', opened.tabAddress);
    } else opened.refuse();
  });
  view.onNavigate.on((address, question) => {
    // The browser passes mail addresses to the mail program, once for each click, and doesn't leave the page.
    if (!mayNavigate(address) && !isMailAddress(address)) question.refuse();
  });
  view.onContextMenu.on((click: GuestClick) => {
    const openTab = (address: string) => openAsBrowserTab(host, address);
    view.showMenu(browserContextMenu(view, click, { openTab, openInSystem, webSearch }));
  });
  view.onKeyDown.on((key, question) => {
    const action = browserShortcutOf(key, platform);
    if (!action) return;
    question.refuse();
    runBrowserShortcut(view, action);
  });
}
