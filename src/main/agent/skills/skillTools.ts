import type { FunctionTool } from '../tools/tool';
import type { ToolPayload } from '../tools/toolCall';

/** The agent calls these tools before it runs a script. */

export const fetchSkillFilesTool: FunctionTool = async (args, { context }, { skills }) => ({
  output: await skills.fetch(context.run_id, args.files, versionIn(args)),
});

export const syncSkillFilesTool: FunctionTool = async (args, { context }, { skills }) => ({
  output: await skills.sync(context.run_id, versionIn(args)),
});

function versionIn({ scripts_version }: ToolPayload): string {
  return String(scripts_version ?? '');
}
