import type {
  ChatWorkspace,
  ProjectListing,
  ProjectListingRequest,
  ToolExecRequest,
  ToolExecResult,
} from '../../shared/records/tools';
import type { ShellWindow } from '../../shell/shell';
import type { SkillsFolder } from '../agent/skills/SkillsFolder';

/** The agent's hands on this machine. */
export interface AgentServices {
  execToolCall(request: ToolExecRequest, window: ShellWindow): Promise<ToolExecResult>;
  /** Stops the tools of one run; without a run id, those of every run. */
  cancelRunChildren(runId?: string): void;
  ensureChatWorkspace(chatId: string): Promise<ChatWorkspace>;
  ensureSubagentFolder(base: string, subagentId: string, folder?: string): Promise<string>;
  setProjectRoots(projectId: string, paths: readonly string[]): void;
  indexProjectSources(request: ProjectListingRequest): Promise<ProjectListing>;
  readonly skillsFolder: SkillsFolder;
}
