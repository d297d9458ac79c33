/** A simulated program, as `startProgram` runs it. */
interface Simulated {
  readonly requests: readonly { readonly command: string }[];
  act(action: string, fields: Readonly<Record<string, unknown>>): unknown;
}

interface Trial<World, Outcome> {
  /** A program with its document open, and all that the link to it needs: a new one each time. */
  readonly begin: () => Promise<World>;
  readonly programOf: (world: World) => Simulated;
  /** What takes the requests; its answer is what the page hears. */
  readonly run: (world: World) => Promise<Outcome>;
  /** Whether plan, journal, undo and program agree, and the answer is true. Throws when they don't. */
  readonly check: (world: World, outcome: Outcome) => Promise<void>;
}

/**
 * Does something once undisturbed, and once for each request that it took and each way to lose it: cut before the
 * program does what it is asked, and cut after, so that only the answer gets lost.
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
      const place = `${how} at request ${after + 1} of ${commands.length}, "${command}"`;
      const reason = error instanceof Error ? error.message : String(error);
      throw new Error(`${place}: ${reason}`, { cause: error });
    }
  };
  // Each mostly waits.
  const ways = ['cut', 'lose'];
  await Promise.all(commands.flatMap((command, after) => ways.map((how) => lose(how, after, command))));
}
