/** A request that a simulated program receives. */
export interface ProgramRequest {
  readonly method: string;
  /** Path including the query. */
  readonly path: string;
  readonly headers: Readonly<Record<string, string | string[] | undefined>>;
  /** Parsed JSON, the text itself if it isn't JSON, or null without a body. */
  readonly body: unknown;
}

export interface ProgramReply {
  readonly status?: number;
  readonly headers?: Readonly<Record<string, string>>;
  /** Objects are sent as JSON, strings unchanged, and iterables piece by piece. */
  readonly body: object | string | AsyncIterable<string>;
}

export type Fields = Readonly<Record<string, unknown>>;

/** An action of a user in the program. Throws an error with an explanation if the fields are invalid. */
export type Action = (fields: Fields) => unknown;

/**
 * The parts that differ between simulated programs. `startProgram` adds a port, a log, and planned failures.
 */
export interface SimulatedProgram {
  readonly name: string;
  /** Returns the command and the parameters of a request, for the log and for planned failures. */
  describe(request: ProgramRequest): { readonly command: string; readonly parameters: unknown };
  answer(request: ProgramRequest): ProgramReply | Promise<ProgramReply>;
  /** Returns an error in the program's own format. */
  refuse(code: number, message: string): ProgramReply;
  readonly actions: Readonly<Record<string, Action>>;
  stop(): void;
}
