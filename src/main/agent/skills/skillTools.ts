import type { FunctionTool, ToolPayload } from '../tools/toolCall';

/** The agent calls these by itself, before it runs a script. */

export const fetchSkillFilesTool: FunctionTool = async (args, { context }, { skillsFolder }) => ({
  output: await skillsFolder.fetch(context.run_id, args.files, versionIn(args)),
});

export const syncSkillFilesTool: FunctionTool = async (args, { context }, { skillsFolder }) => ({
  output: await skillsFolder.sync(context.run_id, versionIn(args)),
});

function versionIn({ scripts_version }: ToolPayload): string {
  return String(scripts_version ?? '');
}
