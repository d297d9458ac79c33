import { answerableEvents } from '../runs/foreignGates';
import { bufferEvents, bufferedEvents, resetRunForReplay } from '../runs/history';
import type { AgentRun } from '../runTypes';
import type { ChatSessions } from '../sessionTypes';
import { updateComputerUse } from './agent/computerUse';
import { type ChatClient, reportFailure } from './ChatClient';
import { liveSocketFor } from './connection';
import { loadHistory, readEvents } from './events/loadHistory';
import { loadRunPictures } from './events/pictures';
import { expectResponse } from './sending/delivery';
import { withHeldQueue } from './sessionRecords';

const CONTINUE_MESSAGE = 'Continue';

type RunActions = Pick<
  ChatSessions,
  | 'flushFrames'
  | 'activeRun'
  | 'cancelRun'
  | 'cancelOwnRuns'
  | 'continueRun'
  | 'closeCutOff'
  | 'reloadHistory'
  | 'loadEarlier'
  | 'setChatModel'
  | 'setChatCommands'
>;

export function runActions(client: ChatClient): RunActions {
  async function patchChat(chatId: string, patch: Parameters<ReturnType<typeof projects>['patchChat']>[1]) {
    try {
      await projects().patchChat(chatId, patch);
    } catch (error) {
      client.environment.toast.error(client.environment.wordingOf(error));
    }
  }
  const projects = () => client.environment.projects();

  return {
    flushFrames: client.batches.flush,

    activeRun(chatId) {
      const session = client.latest(chatId);
      return session?.runs[session.activeRunId ?? ''] ?? null;
    },

    cancelRun(chatId) {
      const run = client.actions.activeRun(chatId);
      if (!run) return;
      if (!run.stopping) client.change(chatId, withHeldQueue);
      const socket = liveSocketFor(client, chatId);
      expectResponse(socket, () => client.actions.activeRun(chatId)?.id !== run.id);
      socket.send({ type: 'run.cancel', run_id: run.id });
      dolva.tools.cancelAll(run.id).catch(reportFailure);
      client.changeRun(chatId, run.id, (latest) => ({ ...latest, computer_active: false, stopping: true }));
      updateComputerUse(client);
    },

    cancelOwnRuns() {
      for (const { chatId } of client.sessions()) {
        const run = client.actions.activeRun(chatId);
        if (!run || client.isOwnRun(chatId, run.id) === false || isElsewhere(client, run)) continue;
        client.actions.cancelRun(chatId);
      }
    },

    continueRun: (chatId) =>
      client.actions.sendMessage(chatId, { message: CONTINUE_MESSAGE, attachments: [] }),
    closeCutOff: (chatId, runId) => client.change(chatId, () => ({ cutOffClosedRun: runId })),

    async reloadHistory(chatId) {
      await loadHistory(client, chatId);
    },

    async loadEarlier(chatId, runId) {
      const run = client.latest(chatId)?.runs[runId];
      const oldest = run?.history_oldest_seq;
      const isWhole = oldest === null || (oldest !== undefined && oldest <= 1);
      if (!run?.history_has_more || run.history_loading || isWhole) return;
      client.changeRun(chatId, runId, (latest) => ({ ...latest, history_loading: true }));
      try {
        const page = await readEvents(client, runId, oldest);
        const latest = client.latest(chatId)?.runs[runId];
        // The history was loaded again meanwhile, so this page may not connect to it.
        if (!latest || latest.history_oldest_seq !== oldest) return;
        bufferEvents(runId, answerableEvents(page.items, client.isOwnRun(chatId, runId)));
        const rebuilt = client.answers.restoreIn({
          ...resetRunForReplay(latest, bufferedEvents(runId)),
          history_has_more: page.has_more,
          history_oldest_seq: page.oldest_seq ?? oldest ?? null,
        });
        client.changeRun(chatId, runId, () => rebuilt);
        void loadRunPictures(client, chatId, [rebuilt]);
      } catch (error) {
        client.changeRun(chatId, runId, (latest) => ({ ...latest, history_loading: false }));
        client.environment.toast.error(client.environment.wordingOf(error));
      }
    },

    setChatModel: (chatId, model, reasoning_effort) => patchChat(chatId, { model, reasoning_effort }),
    setChatCommands: (chatId, commands) => patchChat(chatId, { commands }),
  };
}

/** Whether the events of a run name other computers, but not this one. */
function isElsewhere({ machineId }: ChatClient, { id, waits_elsewhere }: AgentRun): boolean {
  const machines = bufferedEvents(id).flatMap(({ machine_id }) => machine_id ?? []);
  if (machines.includes(machineId)) return false;
  return waits_elsewhere === true || machines.length > 0;
}
