import type { RunEvent } from '../../../../shared/protocol/frames';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { ChatSessionStore } from '../../client/ChatSessionStore';
import { applyRunEvent } from '../../client/runs/applyRunEvent';
import { ChatView } from '../thread/ChatView';
import { showChat } from './sampleChats';

const CHAT = 'live';
const RUN = `${CHAT}-run-1`;
const EVENT_MS = 30;

const words = (text: string): readonly RunEvent[] =>
  text.split(/(?<= )/).map((delta) => ({ type: 'message.delta', delta }));

function call(call_id: string, kind: string, detail: string, summary: string): readonly RunEvent[] {
  const pause: readonly RunEvent[] = Array.from({ length: 20 }, () => ({ type: 'run.metrics' }));
  return [
    { type: 'tool.call', call_id, kind, label: kind, detail },
    ...pause,
    { type: 'tool.result', call_id, ok: true, summary },
    ...pause,
  ];
}

const EVENTS: readonly RunEvent[] = [
  ...words(
    'I measure the rooms in the model first, since the schedule was written before the last revision. ',
  ),
  ...call('1', 'look_at_model', '/Projects/Lindenhof/Lindenhof.ifc', '31 rooms'),
  ...call('2', 'shell_call', 'python3 areas.py --storey 0', 'Sum 812.4 m²'),
  ...words('Two rooms differ by more than **1 m²**. I look at their walls, which may have been moved. '),
  ...call('3', 'shell_call', 'python3 walls.py 0.12 0.19', 'Both moved on 4 November'),
  ...words(
    'The schedule is right but for two rooms:\n\n- **0.12 Archive** has 24.1 m², not 26.0 m².\n- **0.19 Tea kitchen** has 9.8 m², not 8.4 m².\n\nBoth follow from the wall that moved on 4 November. ',
  ),
];

function start(): void {
  showChat(CHAT, [
    { asked: 'Which rooms are on the ground floor?', answer: 'There are 31 rooms. '.repeat(30) },
    { asked: 'Do their areas agree with the schedule?', run: { status: 'running', steps: [] } },
  ]);
}

function apply(event: RunEvent): void {
  ChatSessionStore.setState(({ sessions }) => {
    const session = sessions[CHAT];
    const run = session?.runs[RUN];
    if (!session || !run) return {};
    const next = applyRunEvent(run, { ...event, run_id: RUN });
    return { sessions: { ...sessions, [CHAT]: { ...session, runs: { ...session.runs, [RUN]: next } } } };
  });
}

let next: ReturnType<typeof setTimeout> | undefined;

function play(place = 0): void {
  clearTimeout(next);
  if (place === 0) start();
  const event = EVENTS[place];
  if (!event) return;
  apply(event);
  next = setTimeout(() => play(place + 1), EVENT_MS);
}

start();

export default {
  'A run as it comes in': () => (
    <div className="flex flex-col items-start gap-3">
      <GlassButton size="sm" onClick={() => play()}>
        Play
      </GlassButton>
      <div className="h-160 w-105 overflow-hidden rounded-xl border border-line bg-surface">
        <ChatView chatId={CHAT} projectId={null} active />
      </div>
    </div>
  ),
};
