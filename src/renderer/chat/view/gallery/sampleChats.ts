import type { ChatMessage, MessageAttachment } from '../../../../shared/protocol/frames';
import { FeedbackStore } from '../../../app/feedback/FeedbackStore';
import { ChatSessionStore } from '../../client/ChatSessionStore';
import { newAgentRun } from '../../client/runs/newRun';
import type { AgentRun, RunStep } from '../../client/runTypes';
import { newChatSession } from '../../client/session/sessionRecords';
import type { ChatSession } from '../../client/sessionTypes';
import './sampleCatalogs';

// The gallery has no service.
FeedbackStore.setState({ loadChat: async () => {} });

interface SampleTurn {
  readonly asked: string;
  readonly attachments?: readonly MessageAttachment[];
  readonly run?: Partial<AgentRun> & { readonly steps: readonly RunStep[] };
  readonly answer?: string;
}

const timeOf = (turn: number) => new Date(Date.now() - (48 - turn) * 1000).toISOString();

function runOf(chatId: string, turn: number, { run, answer }: SampleTurn): AgentRun {
  return newAgentRun({
    id: `${chatId}-run-${turn}`,
    chat_id: chatId,
    status: 'completed',
    started_at: timeOf(turn),
    ...(answer && { assistant_message_id: `${chatId}-answer-${turn}` }),
    ...run,
  });
}

/** Adds a chat to the page's store as if it had been loaded. */
export function showChat(
  chatId: string,
  turns: readonly SampleTurn[],
  more: Partial<ChatSession> = {},
): void {
  const runs = turns.flatMap((turn, index) => (turn.run ? [runOf(chatId, index, turn)] : []));
  const messages = turns.flatMap((turn, index) => {
    const place = { chat_id: chatId, run_id: `${chatId}-run-${index}`, created_at: timeOf(index) };
    const asked: ChatMessage = {
      ...place,
      id: `${chatId}-asked-${index}`,
      user_id: null,
      role: 'user',
      content: turn.asked,
      attachments: turn.attachments ?? [],
    };
    const answer: ChatMessage = {
      ...place,
      id: `${chatId}-answer-${index}`,
      user_id: null,
      role: 'assistant',
      content: turn.answer ?? '',
      attachments: [],
    };
    return turn.answer ? [asked, answer] : [asked];
  });
  const active = runs.find((run) => run.status === 'running' || run.status === 'waiting_user');
  const session: ChatSession = {
    ...newChatSession(chatId, 'lindenhof'),
    messages,
    messagesLoaded: true,
    runs: Object.fromEntries(runs.map((run) => [run.id, run])),
    runOrder: runs.map((run) => run.id),
    activeRunId: active?.id ?? null,
    socketStatus: 'open',
    ...more,
  };
  ChatSessionStore.setState(({ sessions }) => ({
    sessions: { ...sessions, [chatId]: session },
    // There is no service to load it from.
    openChat: async () => undefined,
  }));
}
