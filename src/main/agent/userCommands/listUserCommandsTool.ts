import { USER_COMMAND_LIMIT } from '../../../shared/userCommands';
import { logLine } from '../tools/logLine';
import type { FunctionTool } from '../tools/tool';
import { sizeOfFile } from './sizeOfFile';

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
