import { useState } from 'react';
import { hasOpenGate } from '../../client/runs/gates';
import { isActiveRunStatus } from '../../client/runs/runStatus';
import type { AgentRun } from '../../client/runTypes';

/** Whether a run shows its steps, with the state from which that was decided. */
export interface RunOpen {
  readonly open: boolean;
  readonly closedItself: boolean;
  readonly active: boolean;
  readonly gate: boolean;
}

type RunFacts = Pick<AgentRun, 'status' | 'steps'>;

export function firstRunOpen(run: RunFacts): RunOpen {
  const active = isActiveRunStatus(run.status);
  const gate = hasOpenGate(run.steps);
  return { open: active || gate, closedItself: false, active, gate };
}

/**
 * Returns the next state. A run closes itself once, when it has completed or was stopped, and a new question
 * to the user opens it. Returns the same object if nothing changed.
 */
export function nextRunOpen(before: RunOpen, run: RunFacts, keepOpen: boolean): RunOpen {
  const active = isActiveRunStatus(run.status);
  const gate = hasOpenGate(run.steps);
  if (active === before.active && gate === before.gate) return before;
  const next = { ...before, active, gate };
  if (gate && !before.gate) return { ...next, open: true };
  if (active || !before.active) return next;
  if (run.status === 'failed' || keepOpen) return { ...next, open: true };
  return before.closedItself ? next : { ...next, open: false, closedItself: true };
}

/**
 * Returns whether a run shows its steps, and a function with which the user shows or hides them. With
 * `keepOpen`, the steps stay visible when the run ends.
 */
export function useRunOpen(run: RunFacts, keepOpen: boolean): readonly [open: boolean, toggle: () => void] {
  const [before, setState] = useState(() => firstRunOpen(run));
  const state = nextRunOpen(before, run, keepOpen);
  if (state !== before) setState(state);
  return [state.open, () => setState({ ...state, open: !state.open })];
}
