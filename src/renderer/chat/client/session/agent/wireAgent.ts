import type { StoreApi } from 'zustand/vanilla';
import { Owner, type Stop } from '../../../../../shared/lifecycle';
import type { Environment } from '../../environment';
import { hasOpenGate, isOpenGate } from '../../runs/gates';
import { isOwnRun } from '../../runs/ownRuns';
import type { ChatSession, ChatSessions } from '../../sessionTypes';
import { flushMessages } from '../../unsent/keptMessages';

const STOP_ALL_WAIT_MS = 2_500;

/** Connects the chats to everything in the core that concerns the agent's runs but no single chat. */
export function wireAgent(store: StoreApi<ChatSessions>, environment: Environment): Stop {
  const owner = new Owner('agent wiring');
  /** Returns the chats with an active run, except those whose runs are given. */
  const busySessions = (keptRunIds: readonly string[] = []) =>
    Object.values(store.getState().sessions).filter(
      (session) => isRunHere(session, environment) && !keptRunIds.includes(session.activeRunId ?? ''),
    );
  const cancelAll = (keptRunIds?: readonly string[]) => {
    store.getState().flushFrames();
    for (const { chatId } of busySessions(keptRunIds)) store.getState().cancelRun(chatId);
  };

  owner.own(
    dolva.approvals.onRequest((request) => {
      // The user can't answer for a run that this page doesn't show.
      if (!store.getState().showLocalApproval(request)) dolva.approvals.respond(request.id, false);
    }),
  );
  owner.own(
    dolva.approvals.onSettled(({ id, approved }) => {
      const isShown = store.getState().settleLocalApproval(id, approved);
      if (isShown && approved) void environment.appInfo().refreshPermissions();
    }),
  );
  owner.own(dolva.computer.onState((state) => environment.settings().setComputer(state)));
  owner.own(
    dolva.computer.onKillSwitch(() => {
      environment.toast.warning('Kill switch triggered — stopping computer use.');
      cancelAll();
    }),
  );
  owner.own(
    dolva.runs.onStopAll((requestId, keptRunIds) => {
      cancelAll(keptRunIds);
      const wait = new Owner('stop of all runs');
      const end = () => {
        if (wait.ended) return;
        wait.end();
        dolva.runs.stopped(requestId);
      };
      const timer = setTimeout(end, STOP_ALL_WAIT_MS);
      wait.own(() => clearTimeout(timer));
      const endWhenStopped = () => {
        if (busySessions(keptRunIds).length === 0) end();
      };
      wait.own(store.subscribe(endWhenStopped));
      endWhenStopped();
    }),
  );

  /**
   * Stops the timers of questions that the user doesn't see, because nobody would answer them in time. Each
   * change calls this function again, which then finds the next question.
   */
  const holdUnseenQuestion = () => {
    const shown = environment.shownChat();
    for (const { chatId, runs, activeRunId } of busySessions()) {
      const run = runs[activeRunId ?? ''];
      if (chatId === shown || run?.status !== 'waiting_user') continue;
      const unseen = run.steps.find((step) => step.type === 'question' && isOpenGate(step) && !step.held);
      if (unseen) {
        store.getState().holdQuestion(chatId, run.id, unseen.id);
        return;
      }
    }
  };
  owner.own(store.subscribe(holdUnseenQuestion));
  owner.own(environment.onShownChatChange(holdUnseenQuestion));

  let reported: readonly unknown[] = [];
  const report = () => {
    const busy = busySessions();
    // The core must know, because it keeps agents from answering for the user.
    const isGateOpen = busy.some(({ runs, activeRunId }) =>
      hasOpenGate(runs[activeRunId ?? '']?.steps ?? []),
    );
    const runIds = busy.flatMap(({ activeRunId }) => activeRunId ?? []);
    const now = [busy.length, isGateOpen, ...runIds];
    if (now.length === reported.length && now.every((value, at) => value === reported[at])) return;
    reported = now;
    dolva.runs.reportActive(busy.length, isGateOpen, runIds);
  };
  owner.own(store.subscribe(report));
  report();

  owner.own(
    dolva.window.onNews((message) => {
      if (message.kind === 'answer') store.getState().takeAnswer(message.id, message.answer);
    }),
  );
  owner.own(dolva.unsent.onLeft(() => store.getState().adoptUnsent()));
  owner.own(environment.page.onLeave(flushMessages));
  owner.own(environment.page.onOnline(() => store.getState().reconnectAll()));
  return owner.end;
}

/**
 * Whether a run of this user is active on this computer. Users who share a project see each other's runs, and
 * those of their other computers. Both continue when this page or the app is closed.
 */
function isRunHere({ activeRunId, messages, runs }: ChatSession, environment: Environment): boolean {
  if (activeRunId === null) return false;
  const here = environment.appInfo().info?.machine_id;
  const { machine_id = here } = runs[activeRunId] ?? {};
  if (here && machine_id !== here) return false;
  return isOwnRun(messages, activeRunId, environment.userId()) !== false;
}
