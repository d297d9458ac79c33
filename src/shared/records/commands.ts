export interface CommandFile {
  readonly name: string;
  readonly local_path: string;
  readonly size: number | null;
}

/** A slash command that the user made. */
export interface UserCommand {
  /** The name without its slash. */
  readonly id: string;
  readonly title: string;
  readonly description: string;
  readonly icon: string;
  readonly text: string;
  readonly files: readonly CommandFile[];
  readonly created_at: string;
  readonly updated_at: string;
}

export interface UserCommandInput {
  readonly id: string;
  readonly title: string;
  readonly description?: string;
  readonly icon?: string;
  readonly text?: string;
  readonly files?: readonly CommandFile[];
  /** The name before a rename. */
  readonly previous_id?: string;
}

export interface UserCommandsState {
  readonly commands: readonly UserCommand[];
  /** Chat id to the ids of the commands turned on in it. */
  readonly active: Readonly<Record<string, readonly string[]>>;
}

export type UserCommandSaveAnswer =
  | { readonly ok: true; readonly command: UserCommand; readonly created: boolean }
  | {
      readonly ok: false;
      readonly code: 'invalid' | 'not_found' | 'exists' | 'limit';
      /** For the user. */
      readonly error: string;
    };
