/**
 * Returns the environment for terminals and commands, without the variables that are meant for Dolva only. One
 * keeps Windows from looking for programs in the working folder, which users expect when they start a script by its
 * name. The other is the number of Node's threads.
 */
export function environmentForUsers(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const { NoDefaultCurrentDirectoryInExePath: _search, UV_THREADPOOL_SIZE: _threads, ...rest } = env;
  return rest;
}
