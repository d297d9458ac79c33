import type { UpdateState } from '../../../shared/records/app';

export interface UpdateNotice {
  /** Another when the update is ready, and for each version: then a notice that was put away comes back. */
  readonly key: string;
  readonly text: string;
  readonly tooltip: string | null;
  /** What stays when the user has put the notice away. */
  readonly shortText: string;
  readonly ready: boolean;
  /** Null while nothing tells how far the download is. */
  readonly percent: number | null;
  /** False for an update that restarts the app by itself. */
  readonly canRestart: boolean;
}

/** What to tell of an update that is on its way or ready; null while there is none. */
export function updateNotice(state: UpdateState): UpdateNotice | null {
  const { phase, version, autoRestart = false } = state;
  if (phase !== 'available' && phase !== 'downloading' && phase !== 'downloaded') return null;
  const ready = phase === 'downloaded';
  const percent = phase === 'downloading' && state.percent !== null ? Math.round(state.percent) : null;
  return {
    key: `${ready ? 'ready' : 'downloading'}:${version ?? ''}`,
    ...wordingOf(version, ready, autoRestart, percent === null ? '' : ` · ${percent}%`),
    shortText: ready ? 'Update ready' : `Updating${percent === null ? '' : ` ${percent}%`}`,
    ready,
    percent,
    canRestart: ready && !autoRestart,
  };
}

function wordingOf(
  version: string | null,
  ready: boolean,
  autoRestart: boolean,
  progress: string,
): Pick<UpdateNotice, 'text' | 'tooltip'> {
  if (autoRestart) {
    const name = version ?? 'the new version';
    return {
      text: ready ? `Restarting into ${name}…` : `Updating to ${name}${progress} · restarts when ready`,
      tooltip:
        version && `Dolva ${version} came out while Dolva was closed: it installs and restarts by itself`,
    };
  }
  if (ready) {
    return {
      text: version ? `${version} is ready` : 'Update ready',
      tooltip: version && `Dolva ${version} is ready: restart to install it`,
    };
  }
  return {
    text: `Downloading ${version ?? 'update'}${progress}`,
    tooltip: version && `Downloading Dolva ${version}`,
  };
}
