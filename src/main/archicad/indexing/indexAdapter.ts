import { basename, extname } from 'node:path';
import { reasonOf } from '../../../node/reasonOf';
import { sameDocument } from '../../cad/documents';
import type { IndexAdapter, IndexConnectResult } from '../../modelIndex/session';
import { ArchicadBridgeError } from '../bridge';
import type { ArchicadFacts } from '../facts';
import { isArchicadAway } from '../inOpenProject';
import type { ArchicadInstances } from '../instances';
import type { ArchicadJournal } from '../journal/ArchicadJournal';
import type { ArchicadJournals } from '../journal/journals';
import type { ArchicadLive } from '../live/live';
import type { ArchicadOpener } from '../opening/opener';
import { ArchicadIndexSession } from './ArchicadIndexSession';

interface IndexedArchicad {
  readonly instances: ArchicadInstances;
  readonly journals: ArchicadJournals;
  readonly opener: Pick<ArchicadOpener, 'ensureArchicadDocument' | 'releaseOpenedArchicad'>;
  readonly live: Pick<ArchicadLive, 'archicadViewerWatching'>;
}

const waiting = (error: string): IndexConnectResult => ({ ok: false, error, waiting: true });

const BACKUP = /\sbackup$/i;

export function createArchicadIndexAdapter(
  { agentWork }: Pick<ArchicadFacts, 'agentWork'>,
  { instances, journals, opener, live }: IndexedArchicad,
): IndexAdapter {
  /**
   * Number of story edits since each journal began. The journals themselves only count changes of elements.
   */
  const storyEdits = new WeakMap<ArchicadJournal, number>();
  const follow = async (file: string) => {
    const journal = await journals.journalFor(file, 'index');
    if (!storyEdits.has(journal)) {
      storyEdits.set(journal, 0);
      journal.onProject(({ cause }) => {
        if (cause === 'StoriesEdited') storyEdits.set(journal, (storyEdits.get(journal) ?? 0) + 1);
      });
    }
    if (journal.status().port === null) await journal.reconnect();
    return { journal, storyEdits: () => storyEdits.get(journal) ?? 0 };
  };
  const isBusy = (file: string) => agentWork.isBusy(file);

  return {
    app: 'archicad',
    extensions: ['pln'],
    accepts(path) {
      const name = basename(path, extname(path));
      return extname(path).toLowerCase() === '.pln' && !name.startsWith('~') && !BACKUP.test(name);
    },
    isOccupied: isArchicadAway,
    // The message begins with the name of the command that failed.
    reasonOf: (error) => (error instanceof ArchicadBridgeError ? error.reason : reasonOf(error)),

    async connect(file, { allowLaunch, allowBackground, report, signal }) {
      const { projects } = instances;
      const held = await projects.find(file);
      if (held.status === 'open') {
        const { port } = held.holder;
        const followed = await follow(file);
        const opened = { file, port, ...followed, projects, background: false, isBusy: () => isBusy(file) };
        return { ok: true, session: new ArchicadIndexSession({ ...opened, close: async () => {} }) };
      }
      const running = await instances.archicadInstances();
      // A busy Archicad only reports the project that it had open before.
      if (running.some(({ busy, lastProject }) => busy && sameDocument(lastProject?.path, file))) {
        return { ...waiting('Archicad is busy'), isBusy: true };
      }
      const mayOpen =
        allowLaunch || (allowBackground && running.length > 0 && running.every(({ empty }) => empty));
      if (!mayOpen) {
        return held.status === 'closed'
          ? waiting('The project is not open in Archicad.')
          : { ...waiting(held.message), isBusy: true };
      }

      report('Opening the project in Archicad');
      const answer = await opener.ensureArchicadDocument(file, report, signal);
      if (!answer.ok) {
        const { status, message } = answer.result;
        const reason = status === 'ready' || !message ? 'Archicad did not open the project.' : message;
        return { ...waiting(reason), hasFailed: true };
      }
      const { instance, opened } = answer;
      const { port } = instance;
      const followed = await follow(file);
      const { journal } = followed;
      const background = opened !== 'held';
      // No one has worked in the project yet.
      if (background) journal.assumeClean();
      const close = async () => {
        if (!background || live.archicadViewerWatching(file) || (await isBusy(file))) return;
        // The project also stays open if it is unknown whether it has changed, because unsaved work would be
        // lost.
        if ((await journal.version()).modified !== false) return;
        await opener.releaseOpenedArchicad(port, file, opened);
      };
      const session = { file, port, ...followed, projects, background, isBusy: () => isBusy(file), close };
      return { ok: true, session: new ArchicadIndexSession(session) };
    },
  };
}
