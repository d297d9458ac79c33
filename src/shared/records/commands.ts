export interface CommandFile {
  readonly name: string;
  readonly local_path: string;
  readonly size: number | null;
}

/** A slash command created by the user. */
export interface UserCommand {
  /** Name of the command without its slash. */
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
  /** Name of the command before it was renamed. */
  readonly previous_id?: string;
}

export interface UserCommandsState {
  readonly commands: readonly UserCommand[];
  /** Ids of the commands turned on in each chat, keyed by chat id. */
  readonly active: Readonly<Record<string, readonly string[]>>;
}

export type UserCommandSaveAnswer =
  | { readonly ok: true; readonly command: UserCommand; readonly created: boolean }
  | {
      readonly ok: false;
      readonly code: 'invalid' | 'not_found' | 'exists' | 'limit';
      /** Message to show to the user. */
      readonly error: string;
    };
