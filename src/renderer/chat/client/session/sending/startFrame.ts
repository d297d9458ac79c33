import type { CommandNote, RunStartFrame } from '../../../../../shared/protocol/frames';
import type { ChatSummary, ModelCatalog } from '../../../../../shared/protocol/rest';
import type { ChatWorkspace } from '../../../../../shared/records/tools';
import { COMMAND_IN_TEXT } from '../../../../app/commands/commandNames';
import type { QueuedMessage } from '../../sessionTypes';
import { chatRecordOf, projectFolderOf } from '../agent/toolExecContext';
import { type ChatClient, reportFailure } from '../ChatClient';
import { toWireAttachment } from '../composer/attachments';
import { unique } from '../sessionRecords';

const CAPABILITIES = [
  'skills_online',
  'generated_images',
  'model_views',
  'worker_autostart',
  'user_commands',
  'modes',
];

/** Collects everything that the agent gets with a message. */
export async function makeStartFrame(
  client: ChatClient,
  chatId: string,
  { id, message, attachments, commands, tools, lastRunId }: QueuedMessage,
  workspace: ChatWorkspace,
): Promise<RunStartFrame> {
  const { environment } = client;
  const chat = chatRecordOf(client, chatId);
  const { builtIn, mine } = environment.commands.split(commands);
  // A command that was typed to the end looks like one that was chosen from the menu.
  const written = [...message.matchAll(COMMAND_IN_TEXT)].map(([, id = '']) => id);
  const known = environment.commands.library().map(({ id }) => id);
  const typed = environment.commands.split(written.filter((id) => known.includes(id))).mine;
  const builtInNow = unique([...(chat?.commands ?? []), ...builtIn]);
  const active = environment.commands.active(chatId);
  const mineNow = unique([...active, ...mine, ...typed]);
  const [notes, userCommands] = await Promise.all([
    collectCommandNotes(client, builtInNow),
    environment.commands.payloads(mineNow),
  ]);
  // The user's own commands stay active for the rest of the chat.
  if (mineNow.length > active.length) environment.commands.setActive(chatId, mineNow).catch(reportFailure);
  const project = projectFolderOf(client, client.session(chatId)?.projectId ?? null);
  const open_files = environment.openFiles();
  return {
    type: 'run.start',
    client_run_id: id,
    last_run_id: lastRunId,
    message,
    attachments: attachments.map(toWireAttachment),
    ...offeredModel(chat, environment.appInfo().models),
    tools: { web_search: true, computer_use: true, subagents: environment.settings().subagentsEnabled },
    required_tools: tools,
    commands: builtInNow,
    ...(Object.keys(notes).length > 0 && { command_notes: notes }),
    ...(userCommands.length > 0 && { user_commands: userCommands }),
    capabilities: CAPABILITIES,
    display: environment.appInfo().display ?? undefined,
    ...(open_files.length > 0 && { open_files }),
    workspace: project ? { ...workspace, outputs: project, project } : workspace,
  };
}

/**
 * Returns the model and effort of a chat. Returns neither if the service no longer offers the model: the user
 * sees the default one then, which the service chooses. Until the list of models is loaded, the stored model
 * counts.
 */
function offeredModel(
  chat: Pick<ChatSummary, 'model' | 'reasoning_effort'> | undefined,
  catalog: ModelCatalog | null,
): Pick<RunStartFrame, 'model' | 'reasoning_effort'> {
  const { model, reasoning_effort } = chat ?? {};
  // Services that offer modes choose the model themselves.
  const offered = catalog?.modes.length ? catalog.modes : catalog?.models;
  if (model && offered && !offered.some(({ id }) => id === model)) return {};
  return { model: model ?? undefined, reasoning_effort: reasoning_effort ?? undefined };
}

/** Returns the user's notes on built-in commands, with the files that still exist. */
async function collectCommandNotes(
  client: ChatClient,
  commandIds: readonly string[],
): Promise<Readonly<Record<string, CommandNote>>> {
  const notes = client.environment.settings().commandNotes;
  const entries = await Promise.all(
    commandIds.map(async (id) => {
      const note = notes[id];
      if (!note) return [];
      const files = await client.environment.commands.existingFiles(note.files);
      return note.text.trim() || files.length > 0 ? [[id, { text: note.text, files }] as const] : [];
    }),
  );
  return Object.fromEntries(entries.flat());
}
