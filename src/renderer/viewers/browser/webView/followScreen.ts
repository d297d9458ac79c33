import type { Stop } from '../../../../shared/lifecycle';
import type { WebViewClient } from './WebViewClient';

/**
 * A web page that fills the screen or holds the pointer does so through this page, and ends with it. The frame
 * also holds what takes its keys, and its dialogs: only what is inside can be seen and used then.
 */
export function followScreen({ state, post }: WebViewClient, surface: HTMLElement, frame: HTMLElement): Stop {
  const listening = new AbortController();
  const how = { signal: listening.signal };
  const unfollow = state.subscribe((now, before) => {
    // Refused when the user has done something else meanwhile; the page then fills its view only, or has the
    // pointer as long as it stays there.
    if (now.isFullScreen && !before.isFullScreen) frame.requestFullscreen().catch(() => {});
    if (!now.isFullScreen && document.fullscreenElement === frame) void document.exitFullscreen();
    if (now.hasPointer && !before.hasPointer) surface.requestPointerLock().catch(() => {});
    if (!now.hasPointer && document.pointerLockElement === surface) document.exitPointerLock();
  });
  document.addEventListener(
    'fullscreenchange',
    () => {
      if (!document.fullscreenElement && state.getState().isFullScreen) post('leave', 'full-screen');
    },
    how,
  );
  document.addEventListener(
    'pointerlockchange',
    () => {
      if (!document.pointerLockElement && state.getState().hasPointer) post('leave', 'pointer-lock');
    },
    how,
  );
  return () => {
    listening.abort();
    unfollow();
  };
}
