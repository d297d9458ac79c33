import type { RunStartFrame } from '../../../shared/protocol/frames';
import type { ActiveRun } from '../../chat/ActiveRun';
import type { Chats } from '../../storage/Chats';
import type { Conversations } from '../../storage/Conversations';
import type { Projects } from '../../storage/Projects';
import { formerFiles, outputFiles } from '../markdown';
import { LOCAL_EFFORT } from '../model';
import { Turn } from '../Turn';
import { Conversation } from './Conversation';
import { ModelFailure } from './ModelFailure';
import { ModelServer } from './ModelServer';
import { readable } from './messages';
import type { ModelSettings } from './modelSettings';
import { messageFor, promptFor } from './prompt';
import { type ReplyReader, withoutRepetition } from './ReplyReader';
import { Toolbox } from './Toolbox';
import { Writer } from './Writer';

export interface Memory {
  readonly chats: Pick<Chats, 'messages'>;
  readonly projects: Pick<Projects, 'instructions'>;
  readonly conversations: Conversations;
}

const MAX_REPLIES = 100;
/** Time in ms after which files that the model has read may be out of date. */
const LONG_PAUSE_MS = 60 * 60_000;
const MAX_TRIES = 5;
const MAX_PAUSE_S = 60;
/** Maximum time in ms for which a server may load its model. */
const LOADING_MS = 15 * 60_000;
const LOADING_PAUSE_MS = 5_000;
/** Without this note, the model describes images that it has never seen. */
const IMAGES_NOTE =
  '(You haven’t seen the images that you asked for last, because the run ended before. Look again if you need them.)\n\n';

/** Answers a user's message with the language model, and carries out the tool calls that it makes. */
export async function answerWithModel(
  run: ActiveRun,
  request: RunStartFrame,
  settings: ModelSettings,
  { chats, projects, conversations }: Memory,
): Promise<void> {
  const turn = new Turn(run, request);
  const earlier = chats.messages(run.chatId).filter(({ run_id }) => run_id !== run.id);
  const before = earlier.map(({ role, content }) => ({ role, content }));
  const conversation = new Conversation(conversations, run.chatId, before, settings);
  const notes = [pauseNote(earlier.at(-1)?.created_at), conversation.lacksImages ? IMAGES_NOTE : ''];
  conversation.add({ role: 'user', content: `${notes.join('')}${messageFor(request)}` });
  const toolbox = new Toolbox(conversation, settings, turn, request.attachments);
  const prompt = promptFor(request, turn, projects.instructions(run.projectId));
  const { reasoning_effort = LOCAL_EFFORT } = request;
  const { ask, keepHalf } = replying(run, new ModelServer(settings), conversation, () => ({
    messages: conversation.requestMessages(prompt),
    tools: toolbox.descriptions,
    ...(reasoning_effort !== LOCAL_EFFORT && { reasoning_effort }),
  }));
  const endWithoutAnswer = () => {
    try {
      keepHalf();
      toolbox.noteEnd();
      // Users often stop a run because they don't like a change, and want the former file back.
      const files = cards(toolbox.changes);
      if (files.length > 0) run.emit({ type: 'message.segment', text: files.join('\n\n') });
    } catch (error) {
      // An error in a listener, such as a full disk, would end the service.
      console.error('[service] the end of a reply could not be stored:', error);
    }
  };
  run.signal.addEventListener('abort', endWithoutAnswer);
  let said = '';
  try {
    for (let replies = 0; replies < MAX_REPLIES; replies++) {
      const { text, calls, end } = await ask();
      if (calls.length === 0) {
        run.addAnswer(
          [text, ...remarks(text, end, said, toolbox), ...cards(toolbox.changes)].join('\n\n').trim(),
        );
        return;
      }
      if (text.trim() !== '') {
        said = text;
        run.emit({ type: 'message.segment', text });
      }
      await toolbox.carryOut(calls, end === 'length');
    }
    throw new ModelFailure('I’ve reached the maximum number of steps. Write “go on” to continue.');
  } catch (error) {
    if (!(error instanceof ModelFailure)) throw error;
    run.fail({ code: 'model_failed', message: error.message });
  } finally {
    run.signal.removeEventListener('abort', endWithoutAnswer);
  }
}

/**
 * Returns a note in front of a message that follows the last one after a long pause. Without it, the model takes
 * what it read last week for the current state.
 */
function pauseNote(last: string | undefined): string {
  const time = new Date(last ?? Date.now());
  if (Date.now() - time.getTime() < LONG_PAUSE_MS) return '';
  const written = time.toString().slice(0, 'Thu Dec 31 2026 12:00'.length);
  return `(What stands above is from ${written}. Files and models may have changed since, so look again.)\n\n`;
}

/**
 * Returns two functions: `ask` asks for the next reply and shows it as it grows, and `keepHalf` keeps a reply that
 * breaks off. Both add the reply to the conversation.
 */
function replying(run: ActiveRun, server: ModelServer, conversation: Conversation, request: () => object) {
  let writer = new Writer(run);
  /** Returns the text streamed so far. Pages discard it unless an event completes it. */
  const takeText = () => {
    const { text } = writer;
    writer.flush();
    writer = new Writer(run);
    return text;
  };
  const keepHalf = () => {
    const text = takeText();
    if (text.trim() === '') return;
    run.emit({ type: 'message.segment', text });
    conversation.add({ role: 'assistant', content: withoutRepetition(text) });
  };
  const ask = async () => {
    const write = ({ text }: ReplyReader) => writer.write(text);
    const reply = await askPatiently(
      run,
      conversation,
      () => server.ask(request(), run.signal, write),
      takeText,
    );
    const { text, calls, usage, end } = reply;
    writer.write(text);
    takeText();
    if (usage) {
      run.addUsage(usage);
      conversation.learn(usage.input_tokens);
    }
    conversation.clearPictures();
    conversation.add({
      role: 'assistant',
      content: text,
      ...(calls.length > 0 && { tool_calls: calls.map(readable) }),
    });
    return { text, calls, end };
  };
  return { ask, keepHalf };
}

/** Asks again if the failure has a remedy, such as a shorter request or a pause. */
async function askPatiently(
  run: ActiveRun,
  conversation: Conversation,
  ask: () => Promise<ReplyReader>,
  takeText: () => string,
): Promise<ReplyReader> {
  for (let tries = 1; ; tries++) {
    try {
      return await askOnceLoaded(run, ask);
    } catch (error) {
      const remedy = error instanceof ModelFailure && tries < MAX_TRIES ? error.remedy : undefined;
      if (remedy?.with === 'less' && (conversation.shrink() || conversation.dropPictures())) continue;
      if (remedy?.with === 'no pictures' && conversation.dropPictures()) continue;
      if (remedy?.with !== 'time') throw error;
      const { s = 2 ** tries } = remedy;
      if (s > MAX_PAUSE_S) throw error;
      const note = `The model’s server can’t respond right now. I’ll try again in ${s} s.`;
      // One piece with the text that broke off. Otherwise, pages would leave out the beginning of an answer
      // that repeats this text.
      run.emit({ type: 'message.segment', text: `${takeText()}\n\n${note}`.trim() });
      await run.pause(s * 1000);
    }
  }
}

/** Asks again as long as the server is still loading the model. */
async function askOnceLoaded(run: ActiveRun, ask: () => Promise<ReplyReader>): Promise<ReplyReader> {
  const start = performance.now();
  for (let isTold = false; ; isTold = true) {
    try {
      return await ask();
    } catch (error) {
      const isLoading = error instanceof ModelFailure && error.remedy?.with === 'patience';
      if (!isLoading || performance.now() - start > LOADING_MS) throw error;
      const text = 'The model is still loading. I’ll wait for it.';
      if (!isTold) run.emit({ type: 'message.segment', text });
      await run.pause(LOADING_PAUSE_MS);
    }
  }
}

/** Returns notes for the user on an answer that ended early. `said` is what the model wrote before its last step. */
function remarks(text: string, end: string | undefined, said: string, toolbox: Toolbox): readonly string[] {
  if (end === 'length') return ['*The answer ends here because the model has reached its length limit.*'];
  if (end === 'content_filter') return ['*The model’s server withheld the rest of the answer.*'];
  if (toolbox.isWrittenCall(text)) {
    return [
      '*The model wrote a tool call as text, so nothing was done. Its server may have to be set up for tool calls.*',
    ];
  }
  if (text.trim() !== '') return [];
  // Many models answer together with their last call, and the steps are collapsed when a run ends. The note comes
  // first, because pages leave out an answer that begins like the steps.
  return said === ''
    ? ['*The model returned an empty answer.*']
    : ['*The model’s last answer was empty. Before, it wrote:*', said];
}

/** Returns cards that open the files written by the run, because the model may not have linked to them. */
function cards({ written, deleted, replaced }: Toolbox['changes']): readonly string[] {
  const paths = [...written.keys()].filter((path) => !deleted.has(path));
  return [
    ...formerFiles([...written.values(), ...replaced]),
    ...(paths.length > 0 ? [outputFiles(paths)] : []),
  ];
}
