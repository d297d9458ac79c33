import type { ChatSummary, ProjectSource } from '../../../../../shared/protocol/rest';
import type { ToolExecContext } from '../../../../../shared/records/tools';
import type { ChatClient } from '../ChatClient';
import { unique } from '../sessionRecords';

/**
 * Returns the context of a tool call. Tools may access the project, the attachments of the user, and the
 * chat's own folders.
 */
export function toolExecContextFor(client: ChatClient, chatId: string, runId: string): ToolExecContext {
  const session = client.latest(chatId);
  const { environment, machineId } = client;
  const projectId = session?.projectId ?? null;
  const notes = environment.settings().commandNotes;
  const active = environment.commands.active(chatId);
  const attachments = (session?.messages ?? [])
    // Other members of the project could attach any path, with the id of this machine.
    .filter(({ role, user_id }) => role === 'user' && (user_id === null || user_id === environment.userId()))
    .toReversed()
    .flatMap((message) => message.attachments)
    .filter(({ machine_id }) => !machine_id || !machineId || machine_id === machineId);
  const commandFiles = [
    ...(chatRecordOf(client, chatId)?.commands ?? []).map((id) => notes[id]),
    ...environment.commands.library().filter(({ id }) => active.includes(id)),
  ].flatMap((command) => command?.files ?? []);
  const roots = [
    projectFolderOf(client, projectId),
    ...(projectId === null ? [] : environment.projects().localRoots(projectId)),
    ...[...attachments, ...commandFiles].map(({ local_path }) => local_path),
    session?.workspace?.root,
  ];
  return {
    project_id: projectId,
    roots: unique(roots.flatMap((root) => root || [])),
    run_id: runId,
    chat_id: chatId,
  };
}

export function projectFolderOf(client: ChatClient, projectId: string | null): string | undefined {
  const isFolder = ({ kind }: ProjectSource) => kind === 'folder';
  return projectId === null
    ? undefined
    : client.environment.projects().localSources(projectId).find(isFolder)?.path;
}

export function chatRecordOf(client: ChatClient, chatId: string): ChatSummary | undefined {
  return Object.values(client.environment.projects().chatsByProject)
    .flat()
    .find(({ id }) => id === chatId);
}
