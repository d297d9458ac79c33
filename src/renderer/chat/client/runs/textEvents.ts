import type { EventHandlers } from './handlers';
import { addNarration, draftAfterSegment } from './narration';
import { addReasoningDelta, completeReasoning, finishReasoning } from './reasoning';
import { agentOf } from './stepList';

/** Handlers for the agent's reasoning and messages. */
export const textEvents = {
  'reasoning.delta': (run, frame) => addReasoningDelta(run, agentOf(frame), frame.delta, frame.seq),

  'reasoning.step': (run, frame) => completeReasoning(run, agentOf(frame), frame.text, frame.seq),

  'message.delta': (run, frame) => {
    const next = finishReasoning(run, '');
    return { ...next, message_draft: next.message_draft + frame.delta };
  },

  'message.segment': (run, frame) => {
    if (frame.subagent_id || !frame.text.trim()) return run;
    const next = addNarration(run, frame.text, frame.seq);
    return { ...next, message_draft: draftAfterSegment(run.message_draft, frame.text) };
  },

  'message.completed': (run, frame) => ({
    ...finishReasoning(run, ''),
    message_draft: '',
    assistant_message_id: frame.message_id,
  }),
} satisfies EventHandlers<'reasoning' | 'message'>;
