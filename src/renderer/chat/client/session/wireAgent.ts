import type { StoreApi } from 'zustand/vanilla';
import { Owner, type Stop } from '../../../../shared/lifecycle';
import type { Environment } from '../environment';
import { hasOpenGate } from '../runs/gates';
import type { ChatSession, ChatSessions } from '../sessionTypes';
import { flushMessages } from '../unsent/keptMessages';

const STOP_ALL_WAIT_MS = 2_500;

/** Connects the chats to everything in the core that concerns the agent's runs but no single chat. */
export function wireAgent(store: StoreApi<ChatSessions>, environment: Environment): Stop {
  const owner = new Owner('agent wiring');
  const busySessions = () =>
    Object.values(store.getState().sessions).filter((session) =>
      isOwnRunActive(session, environment.userId()),
    );
  const cancelAll = () => {
    store.getState().flushFrames();
    for (const { chatId } of busySessions()) store.getState().cancelRun(chatId);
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
    dolva.runs.onStopAll((requestId) => {
      cancelAll();
      const wait = new Owner('stop of all runs');
      const end = () => {
        if (wait.ended) return;
        wait.end();
        dolva.runs.stopped(requestId);
      };
      const timer = setTimeout(end, STOP_ALL_WAIT_MS);
      wait.own(() => clearTimeout(timer));
      const endWhenStopped = () => {
        if (busySessions().length === 0) end();
      };
      wait.own(store.subscribe(endWhenStopped));
      endWhenStopped();
    }),
  );

  let reported: readonly unknown[] = [];
  const report = () => {
    const busy = busySessions();
    // The core must know, because it keeps agents from answering for the user.
    const isGateOpen = busy.some(({ runs, activeRunId }) =>
      hasOpenGate(runs[activeRunId ?? '']?.steps ?? []),
    );
    if (busy.length === reported[0] && isGateOpen === reported[1]) return;
    reported = [busy.length, isGateOpen];
    dolva.runs.reportActive(busy.length, isGateOpen);
  };
  owner.own(store.subscribe(report));
  report();

  owner.own(
    dolva.window.onNews((message) => {
      if (message.kind === 'answer') store.getState().takeAnswer(message.id, message.answer);
    }),
  );
  owner.own(environment.page.onLeave(flushMessages));
  owner.own(environment.page.onOnline(() => store.getState().reconnectAll()));
  return owner.end;
}

/**
 * Whether a run of this user is active. Users who share a project see each other's runs, which continue when
 * this page or the app is closed.
 */
function isOwnRunActive({ activeRunId, messages }: ChatSession, userId: string | null): boolean {
  if (activeRunId === null) return false;
  const sender = messages.findLast(({ run_id, role }) => run_id === activeRunId && role === 'user')?.user_id;
  return !sender || sender === userId;
}
