/**
 * Returns the environment for terminals and commands, without the variables that are meant for Dolva only. The first
 * one keeps Windows from finding programs in the working folder, where users start scripts by their name. The second
 * one is the number of Node's threads.
 */
export function environmentForUsers(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const { NoDefaultCurrentDirectoryInExePath: _search, UV_THREADPOOL_SIZE: _threads, ...rest } = env;
  return rest;
}
