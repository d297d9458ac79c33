/**
 * Returns the environment for terminals and commands. The core has Windows look for programs on the search path alone,
 * but users expect to start a script in the working folder by its bare name.
 */
export function environmentForUsers(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const { NoDefaultCurrentDirectoryInExePath: _ours, ...rest } = env;
  return rest;
}
