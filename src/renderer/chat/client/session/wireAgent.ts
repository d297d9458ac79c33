import type { StoreApi } from 'zustand/vanilla';
import { Owner, type Stop } from '../../../../shared/lifecycle';
import type { Neighbours } from '../neighbours';
import type { ChatSessions } from '../sessionTypes';

const STOP_ALL_WAIT_MS = 2_500;

/** What the core tells of agent runs outside any chat's connection, and what it wants to know of them. */
export function wireAgent(store: StoreApi<ChatSessions>, around: Neighbours): Stop {
  const owner = new Owner('agent wiring');
  const activeChats = () =>
    Object.values(store.getState().sessions).flatMap(({ chatId, activeRunId }) =>
      activeRunId === null ? [] : chatId,
    );
  const cancelAll = () => {
    store.getState().flushFrames();
    activeChats().forEach(store.getState().cancelRun);
  };

  owner.own(
    dolva.approvals.onRequest((request) => {
      // Nobody could answer for a run that this page does not show.
      if (!store.getState().showLocalApproval(request)) dolva.approvals.respond(request.id, false);
    }),
  );
  owner.own(
    dolva.approvals.onSettled(({ id, approved }) => {
      const isShown = store.getState().settleLocalApproval(id, approved);
      if (isShown && approved) void around.appInfo().refreshPermissions();
    }),
  );
  owner.own(dolva.computer.onState((state) => around.settings().setComputer(state)));
  owner.own(
    dolva.computer.onKillSwitch(() => {
      around.toast.warning('Kill switch triggered — stopping computer use.');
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
        if (activeChats().length === 0) end();
      };
      wait.own(store.subscribe(endWhenStopped));
      endWhenStopped();
    }),
  );

  let reported = -1;
  const report = () => {
    const count = activeChats().length;
    if (count === reported) return;
    reported = count;
    dolva.runs.reportActive(count);
  };
  owner.own(store.subscribe(report));
  report();

  owner.own(around.page.onOnline(() => store.getState().reconnectAll()));
  return owner.end;
}
