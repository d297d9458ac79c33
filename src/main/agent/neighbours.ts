/** What the agent's tools use of the parts of the core that stand beside them. */
export interface AgentNeighbours {
  /** Asks for a missing system permission; throws a `ToolError` when it is refused. */
  ensurePermissions(needed: { readonly screen?: true }): Promise<void>;
  /** Ends the permission waits of one run; without a run id, those of every run. */
  cancelPermissionWaits(runId?: string): void;
  /** What a command needs in its environment to find the native helper programs. */
  helperEnvironment(): Readonly<Record<string, string>>;
  /** The program that captures a window; null where this build has none. */
  captureWindowScript(): string | null;
  /** Tells the scripts folder that the agent is at work. */
  noteActivity(): void;
}

/** A build without native helpers, permission requests and scripts folder. */
export const NO_NEIGHBOURS: AgentNeighbours = {
  ensurePermissions: async () => {},
  cancelPermissionWaits: () => {},
  helperEnvironment: () => ({}),
  captureWindowScript: () => null,
  noteActivity: () => {},
};
