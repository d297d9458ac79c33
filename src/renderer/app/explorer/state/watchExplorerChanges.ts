import { Owner, type Stop } from '../../../../shared/lifecycle';
import { ExplorerStore } from './ExplorerStore';
import { onRunEnded } from './runEnded';

let watchers = 0;
let subscriptions: Owner | null = null;

/** Keeps the explorer up to date until the returned function is called. Callers share the subscriptions. */
export function watchExplorerChanges(): Stop {
  watchers += 1;
  if (subscriptions === null) {
    subscriptions = new Owner('explorer changes');
    subscriptions.own(dolva.explorer.onChanged((change) => ExplorerStore.getState().applyChange(change)));
    const refresh = () => void ExplorerStore.getState().refreshAll();
    subscriptions.own(onRunEnded(refresh));
    // Not every system reports changes that other computers make on a network drive.
    window.addEventListener('focus', refresh);
    subscriptions.own(() => window.removeEventListener('focus', refresh));
  }
  const holder = new Owner('explorer watcher');
  holder.own(() => {
    watchers -= 1;
    if (watchers > 0) return;
    subscriptions?.end();
    subscriptions = null;
  });
  return holder.end;
}
