import { basename, extname } from 'node:path';
import { pause } from '../../cad/pause';
import { isProgramOccupied } from '../../cad/requests/bridgeRequest';
import type { IndexAdapter, IndexConnectOptions, IndexConnectResult } from '../../modelIndex/session';
import { type RevitBridge, type RevitInstance, withRevitLock } from '../bridge';
import type { RevitOpener } from '../opening/opener';
import { RevitIndexSession, type RevitSelector } from './RevitIndexSession';

const OPEN_MS = 300_000;
const POLL_MS = 3000;
const START_MS = 240_000;
/** Matches the numbered backups that Revit keeps beside a model. */
const BACKUP = /\.\d{4}\.rvt$/i;

interface IndexedRevit {
  readonly bridge: RevitBridge;
  readonly opener: Pick<RevitOpener, 'startRevit'>;
}

const waiting = (error: string): IndexConnectResult => ({ ok: false, error, waiting: true });
const busy = (error: string): IndexConnectResult => ({ ok: false, error, waiting: true, isBusy: true });
const failed = (error: string): IndexConnectResult => ({ ok: false, error, waiting: true, hasFailed: true });

export function createRevitIndexAdapter({ bridge, opener }: IndexedRevit): IndexAdapter {
  const sessionOn = (path: string, port: number, document: RevitSelector): IndexConnectResult => ({
    ok: true,
    session: new RevitIndexSession(path, port, document, bridge),
  });

  const firstIdle = async (): Promise<RevitInstance | undefined> =>
    (await bridge.listRevitInstances()).find(({ busy }) => !busy);

  /** Returns a Revit that was started for the model, or a result with the reason why there is none. */
  const startedRevit = async (
    path: string,
    { allowLaunch, report, signal }: IndexConnectOptions,
  ): Promise<RevitInstance | IndexConnectResult> => {
    if (!allowLaunch) return waiting('Revit is not running.');
    if (!bridge.revitPluginOn()) {
      return waiting('Start Revit (or enable the Revit plugin in Settings → Plugins so Dolva can start it).');
    }
    report('Starting Revit');
    const problem = await opener.startRevit(path, false);
    if (problem) return failed(problem);
    const began = Date.now();
    while (Date.now() - began < START_MS) {
      await pause(POLL_MS, signal);
      if (signal?.aborted) return waiting('cancelled');
      const idle = await firstIdle();
      if (idle) return idle;
    }
    return failed('Revit started but its Dolva bridge did not answer within 4 minutes.');
  };

  const openRevitInBackground = async (
    path: string,
    { port }: RevitInstance,
    report: IndexConnectOptions['report'],
  ): Promise<IndexConnectResult> => {
    report('Opening the model in Revit (in the background)');
    try {
      const { background, serial } = await withRevitLock(port, () =>
        bridge.revitPost(port, 'index/open', { path }, OPEN_MS),
      );
      const isNamed = typeof serial === 'number' || typeof serial === 'string';
      return sessionOn(path, port, background === true && isNamed ? { serial } : { path });
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error);
      return {
        ok: false,
        waiting: false,
        error: `Revit could not open the model in the background: ${message}`,
      };
    }
  };

  return {
    app: 'revit',
    extensions: ['rvt'],
    accepts: (path) => extname(path).toLowerCase() === '.rvt' && !BACKUP.test(basename(path)),
    isOccupied: isProgramOccupied,

    async connect(path, options) {
      const held = await bridge.documents.find(path);
      if (held.status === 'open') {
        const { instance, port } = held.holder;
        return instance.busy ? busy(instance.busyReason ?? 'Revit is busy') : sessionOn(path, port, { path });
      }
      if (held.status !== 'closed') return busy(held.message);
      if (!options.allowLaunch && !options.allowBackground) return waiting('The model is not open in Revit.');
      const revit = (await firstIdle()) ?? (await startedRevit(path, options));
      return 'ok' in revit ? revit : openRevitInBackground(path, revit, options.report);
    },
  };
}
