import { type ChatClient, reportFailure } from './ChatClient';

/** Computer use stays on while any run of any chat drives the desktop. */
export function updateComputerUse(client: ChatClient): void {
  const active = client
    .sessions()
    .some((session) => Object.values(session.runs).some((run) => run.computer_active));
  dolva.computer.setActive(active).catch(reportFailure);
}
