import { toast } from 'sonner';
import { Owner, type Stop } from '../../shared/lifecycle';
import { AuthStore, endSignIn } from '../app/auth/AuthStore';
import { UserCommandsStore } from '../app/commands/UserCommandsStore';
import { FolderStore } from '../app/folders/FolderStore';
import { AppInfoStore } from '../app/info/AppInfoStore';
import { bufferIntroFilm } from '../app/launch/film/filmBuffer';
import { introFilmEnabled } from '../app/launch/film/introFilmSetting';
import { followLostProjects } from '../app/projects/leaveProject';
import { persistWorkbenchSession } from '../app/session/workbenchSession';
import { UiSettingsStore } from '../app/settings/UiSettingsStore';
import { openAddressTab } from '../app/tabs/documents';
import { applyPageTheme, onSystemColorSchemeChange } from '../app/theme/pageTheme';
import type { Command } from '../kit/commands/command';
import { keysOf, listenInPage } from '../kit/commands/keys';
import { PAGE_KEYS } from '../kit/commands/pageKeys';
import { showDownload } from '../viewers/browser/webView/showDownload';

const SETTINGS_COMMAND: Command = {
  id: 'settings',
  label: 'Settings',
  keys: [PAGE_KEYS.openSettings],
  run: () => UiSettingsStore.getState().openDialog({ kind: 'settings' }),
};

/** Starts the stores and the listeners of the whole page. */
export function startPage(): Stop {
  const page = new Owner('page');
  if (introFilmEnabled()) bufferIntroFilm();
  void startStores(page);
  // The recent projects are ready when the start page appears, so that its content doesn't move.
  FolderStore.getState()
    .hydrate()
    .catch(() => {
      // The start page tries again.
    });
  void showMishaps();
  // Damaged sign-in data signs the user out, and the reason is only known afterwards.
  page.own(AuthStore.subscribe(({ status }, before) => void (status !== before.status && showMishaps())));
  // An update may have found a problem that the user has to fix.
  page.own(dolva.updates.onState(({ phase }) => void (phase === 'error' && showMishaps())));
  page.own(endSignIn);

  page.own(listenInPage(keysOf([SETTINGS_COMMAND], () => undefined)));
  page.own(
    onSystemColorSchemeChange(() => {
      if (UiSettingsStore.getState().theme === 'system') applyPageTheme('system');
    }),
  );
  page.own(dolva.browser.onOpenTab(openAddressTab));
  page.own(dolva.browser.onDownload(showDownload));
  page.own(dolva.unsent.onProblem(showUnsentProblem));
  page.own(followLostProjects());
  page.own(persistWorkbenchSession());
  return page.end;
}

/** Shows problems with stored data until the user closes them. */
async function showMishaps(): Promise<void> {
  const mishaps = await dolva.app.mishaps().catch(() => []);
  for (const mishap of mishaps)
    toast.warning(mishap, { duration: Number.POSITIVE_INFINITY, closeButton: true });
}

let lastProblem: string | null = null;

/**
 * Warns that unsent text could not be saved. The problem is reported with every attempt, but a closed warning
 * must not come back.
 */
function showUnsentProblem(problem: string | null): void {
  if (problem === lastProblem) return;
  lastProblem = problem;
  const id = 'unkept';
  if (problem === null) toast.dismiss(id);
  else toast.warning(problem, { id, duration: Number.POSITIVE_INFINITY, closeButton: true });
}

/**
 * Loads the stores and then starts the sign-in, which needs the details of the app and, for its screens, the
 * theme.
 */
async function startStores(page: Owner): Promise<void> {
  const loads = await Promise.allSettled([
    AppInfoStore.getState().init(),
    UiSettingsStore.getState().hydrate(),
    UserCommandsStore.getState().hydrate(),
  ]);
  for (const load of loads) {
    // Starting with default values is better than a launch screen that never ends.
    if (load.status === 'rejected') console.error('Part of the page could not be loaded', load.reason);
  }
  if (!page.ended) await AuthStore.getState().init();
}
