/** The run that a row belongs to, in its chat. */
export interface StepContext {
  readonly chatId: string;
  readonly runId: string;
}
