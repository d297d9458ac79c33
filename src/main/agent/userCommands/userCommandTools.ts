import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { writtenText } from '../../../shared/read';
import type { CommandFile } from '../../../shared/records/commands';
import { COMMAND_FILE_LIMIT, USER_COMMAND_LIMIT } from '../../../shared/userCommands';
import { ToolError } from '../../os/toolError';
import { type FunctionTool, logLine, type ToolServices } from '../tools/tool';
import { toolPath } from '../tools/toolArguments';
import type { ToolCall } from '../tools/toolCall';
import { commandName } from './normalizeUserCommands';

export const listUserCommandsTool: FunctionTool = async (_args, call, services) => {
  logLine('ƒ list_user_commands', call, services);
  const commands = await Promise.all(
    services.userCommands.read().commands.map(async (command) => ({
      name: command.id,
      title: command.title,
      description: command.description,
      icon: command.icon,
      instructions: command.text,
      files: await Promise.all(
        command.files.map(async ({ name, local_path }) => ({
          name,
          path: local_path,
          exists: (await sizeOfFile(local_path)) !== null,
        })),
      ),
      updated_at: command.updated_at,
    })),
  );
  return { output: { commands, count: commands.length, max: USER_COMMAND_LIMIT } };
};

/** Saves a command for the user. Only the user can turn it on. */
export const saveUserCommandTool: FunctionTool = async (args, call, services) => {
  const name = commandName(args.name);
  logLine(`ƒ save_user_command /${name}`, call, services);
  const instructions = writtenText(args.instructions);
  if (instructions === undefined) throw failure('"instructions" must hold the command\'s instructions.');

  const given = Array.isArray(args.files) ? await filesOf(args.files, call, services) : null;
  const existing = services.userCommands.read().commands.find(({ id }) => id === name);
  const answer = services.userCommands.save(
    {
      id: name,
      title: typeof args.title === 'string' ? args.title : name,
      description: typeof args.description === 'string' ? args.description : existing?.description,
      icon: writtenText(args.icon)?.trim() ?? existing?.icon,
      text: instructions,
      files: given ?? existing?.files,
    },
    { replace: args.replace === true || args.replace === 'true' },
  );

  if (answer.ok) {
    const { title, description, icon, files } = answer.command;
    const note = `Saved on this computer. The user turns it on by typing /${name} in a chat, and can edit or delete it in Settings → Commands. It is not on in this chat.`;
    return {
      output: {
        saved: { name, title, description, icon, files: pathsOf(files) },
        created: answer.created,
        note,
      },
    };
  }
  if (answer.code !== 'exists' || !existing) return { output: { error: answer.error } };
  const { title, description, text, files } = existing;
  return {
    output: {
      error: `${answer.error} Pass replace: true only if the user asked to change it, and keep what they did not ask to change.`,
      existing: { name, title, description, instructions: text, files: pathsOf(files) },
    },
  };
};

async function filesOf(
  paths: readonly unknown[],
  call: ToolCall,
  services: ToolServices,
): Promise<CommandFile[]> {
  const files: CommandFile[] = [];
  for (const given of paths.slice(0, COMMAND_FILE_LIMIT).map(writtenText)) {
    if (given === undefined) continue;
    const local_path = await toolPath(given, call, services);
    const size = await sizeOfFile(local_path);
    if (size === null) throw failure(`not a file on this computer: ${local_path}`);
    files.push({ name: basename(local_path), local_path, size });
  }
  return files;
}

function pathsOf(files: readonly CommandFile[]): readonly string[] {
  return files.map(({ local_path }) => local_path);
}

function failure(message: string): ToolError {
  return new ToolError('exec_failed', `save_user_command: ${message}`);
}

/** Returns the size of a regular file, or null if there is none at the path. */
async function sizeOfFile(path: string): Promise<number | null> {
  const found = await stat(path).catch(() => null);
  return found?.isFile() ? found.size : null;
}
