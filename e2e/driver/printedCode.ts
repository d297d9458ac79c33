import { vi } from 'vitest';

/**
 * Returns a function that waits for the next sign-in code. A service that runs in the process of the test
 * prints its codes there, and not on the terminal of the app.
 */
export function printedCode(): () => Promise<string> {
  const terminal = vi.spyOn(console, 'log').mockImplementation(() => {});
  return async () => {
    const code = await vi.waitFor(() => {
      const [, found] = /: (\d{6})$/m.exec(terminal.mock.lastCall?.[0]) ?? [];
      if (!found) throw new Error('The service has printed no code.');
      return found;
    });
    terminal.mockRestore();
    return code;
  };
}
