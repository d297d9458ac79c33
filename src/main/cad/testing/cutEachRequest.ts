/** A simulated program, as started by `startProgram`. */
interface Simulated {
  readonly requests: readonly { readonly command: string }[];
  act(action: string, fields: Readonly<Record<string, unknown>>): unknown;
}

interface Trial<World, Outcome> {
  /** Starts a new program with its document open, and everything that the link to it needs. */
  readonly begin: () => Promise<World>;
  readonly programOf: (world: World) => Simulated;
  /** Sends the requests. Returns the result that the page would receive. */
  readonly run: (world: World) => Promise<Outcome>;
  /**
   * Checks that plan, journal, undo history and program agree, and that the result is correct. Throws if not.
   */
  readonly check: (world: World, outcome: Outcome) => Promise<void>;
}

/**
 * Runs an operation once undisturbed, and then twice for each of its requests: once the connection is cut
 * before the program handles the request, and once after, so that only the response is lost.
 */
export async function cutEachRequest<World, Outcome>(trial: Trial<World, Outcome>): Promise<void> {
  const { begin, programOf, run, check } = trial;
  const undisturbed = await begin();
  const before = programOf(undisturbed).requests.length;
  const outcome = await run(undisturbed);
  const commands = programOf(undisturbed)
    .requests.slice(before)
    .map(({ command }) => command);
  await check(undisturbed, outcome);
  const lose = async (how: string, after: number, command: string) => {
    const world = await begin();
    programOf(world).act(how, { after });
    try {
      await check(world, await run(world));
    } catch (error) {
      const location = `${how} at request ${after + 1} of ${commands.length}, "${command}"`;
      const reason = error instanceof Error ? error.message : String(error);
      throw new Error(`${location}: ${reason}`, { cause: error });
    }
  };
  // The trials run at the same time, because they spend most of their time waiting.
  const ways = ['cut', 'lose'];
  await Promise.all(commands.flatMap((command, after) => ways.map((how) => lose(how, after, command))));
}
