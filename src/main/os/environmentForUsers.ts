/**
 * Returns the environment for terminals and commands. Without the removed variable, Windows also looks for
 * programs in the working folder, as users expect when they start a script by its name.
 */
export function environmentForUsers(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const { NoDefaultCurrentDirectoryInExePath: _ours, ...rest } = env;
  return rest;
}
