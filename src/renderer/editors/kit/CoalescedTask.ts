/**
 * Runs a task that always works with the latest state, such as sending the selection to a CAD program. Calls
 * during a run are combined into one further run, so that a slow program receives no outdated requests.
 */
export class CoalescedTask {
  #isRunning = false;
  #isDue = false;

  /** `task` must not reject. */
  constructor(private readonly task: () => Promise<void>) {}

  get isRunning(): boolean {
    return this.#isRunning;
  }

  async run(): Promise<void> {
    this.#isDue = true;
    if (this.#isRunning) return;
    this.#isRunning = true;
    while (this.#isDue) {
      this.#isDue = false;
      await this.task();
    }
    this.#isRunning = false;
  }
}
