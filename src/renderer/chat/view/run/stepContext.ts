/** The run that a row belongs to, and its chat. */
export interface StepContext {
  readonly chatId: string;
  readonly runId: string;
}
