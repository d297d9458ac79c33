import type { UpdateState } from '../../../shared/records/app';

export interface UpdateNotice {
  /** Changes for each version and when the update is ready, so that a hidden notice appears again. */
  readonly key: string;
  readonly text: string;
  readonly tooltip: string | null;
  /** Text that remains visible after the user has hidden the notice. */
  readonly shortText: string;
  readonly ready: boolean;
  /** Download progress in percent. Null while it is unknown. */
  readonly percent: number | null;
  /** Whether the user can restart the app to update. False for updates that restart it automatically. */
  readonly canRestart: boolean;
}

/** Returns the notice for an update that is being downloaded or is ready, or null if there is none. */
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
