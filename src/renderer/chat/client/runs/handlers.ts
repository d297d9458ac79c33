import type { RunEnvelope, RunEvent } from '../../../../shared/protocol/frames';
import type { AgentRun } from '../runTypes';

export type EventType = RunEvent['type'];
export type EventFrame<Type extends EventType> = Extract<RunEvent, { readonly type: Type }> & RunEnvelope;
type EventHandler<Type extends EventType> = (run: AgentRun, frame: EventFrame<Type>) => AgentRun;

/** Handlers for all event types that begin with one of these words. A missing handler is a compile error. */
export type EventHandlers<Word extends string> = {
  readonly [Type in Extract<EventType, `${Word}.${string}`>]: EventHandler<Type>;
};
