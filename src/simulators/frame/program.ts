/** One request as a simulated program gets it. */
export interface ProgramRequest {
  readonly method: string;
  /** With its query. */
  readonly path: string;
  readonly headers: Readonly<Record<string, string | string[] | undefined>>;
  /** Parsed JSON, or the text when it is none; null without a body. */
  readonly body: unknown;
}

export interface ProgramReply {
  readonly status?: number;
  readonly headers?: Readonly<Record<string, string>>;
  /** Records are sent as JSON, anything else as it comes: a program may answer piece by piece. */
  readonly body: object | string | AsyncIterable<string>;
}

export type Fields = Readonly<Record<string, unknown>>;

/** What somebody does in the program itself. Throws an error whose message says what is wrong. */
export type Action = (fields: Fields) => unknown;

/** What a simulator is made of; `startProgram` gives it a port, a log, and the ways to make it fail. */
export interface SimulatedProgram {
  readonly name: string;
  /** The command that a request asks for and its parameters, for the log and for failures. */
  describe(request: ProgramRequest): { readonly command: string; readonly parameters: unknown };
  answer(request: ProgramRequest): ProgramReply | Promise<ProgramReply>;
  /** How the program says no. */
  refuse(code: number, message: string): ProgramReply;
  readonly actions: Readonly<Record<string, Action>>;
  stop(): void;
}
