import { type ChatClient, reportFailure } from '../ChatClient';

/** Reports to the core whether any run of any chat is controlling the desktop. */
export function updateComputerUse(client: ChatClient): void {
  const active = client
    .sessions()
    .some((session) => Object.values(session.runs).some((run) => run.computer_active));
  dolva.computer.setActive(active).catch(reportFailure);
}
