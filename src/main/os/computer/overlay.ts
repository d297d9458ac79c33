import { Owner } from '../../../shared/lifecycle';
import type { OverlayEvent } from '../../../shared/records/overlay';
import type { DesktopShell, ShellPage } from '../../../shell/shell';

/** Controls the page above the desktop that shows that the agent is working there. */
export interface Overlay {
  createOverlayWindow(): void;
  destroyOverlayWindow(): void;
  sendOverlayEvent(event: OverlayEvent): void;
}

export function createOverlay({ windows, displays }: Pick<DesktopShell, 'windows' | 'displays'>): Overlay {
  let owner: Owner | null = null;
  let page: ShellPage | null = null;
  let lastStatus: OverlayEvent | null = null;
  let isReported = false;

  return {
    createOverlayWindow() {
      if (owner && !owner.ended) return;
      const window = windows.createOverlay(displays.primary.bounds);
      if (!window) {
        if (!isReported) console.warn("[overlay] The agent's cursor can't be shown over this desktop.");
        isReported = true;
        return;
      }
      const cover = () => window.setBounds(displays.primary.bounds);
      owner = new Owner('overlay');
      owner.own(() => window.destroy());
      owner.own(displays.onChanged.on(cover));
      window.onClosed.once(owner.end);
      window.onReadyToShow.once(() => {
        cover();
        window.show();
      });
      page = window.page;
      // Sent again after loading, because earlier events are lost.
      page.onLoaded.on(() => {
        if (lastStatus) window.page.push('OVERLAY_EVENT', lastStatus);
      });
      page.load('overlay');
    },

    destroyOverlayWindow() {
      lastStatus = null;
      owner?.end();
    },

    sendOverlayEvent(event) {
      if (event.type === 'status') lastStatus = event;
      if (event.type === 'reset') lastStatus = null;
      page?.push('OVERLAY_EVENT', event);
    },
  };
}
