/**
 * Where the hosted service and its neighbours are. The core writes them into the page's document, since a
 * service on this machine takes whatever port is free.
 */
export interface BuildSettings {
  /** The service's REST root, ending in `/api/v1`. */
  readonly backendBase: string;
  /** The base of `/ws/chats/<chat>`. */
  readonly socketBase: string;
  /** Ends in `/auth/v1`. */
  readonly signInBase: string;
  /** The public client key of the sign-in service; empty for one that asks for none. */
  readonly signInKey: string;
  /** Why the service could not be started; empty when it runs. */
  readonly problem: string;
  /** Takes the text to look for in the parameter `q`. */
  readonly webSearch: string;
  /** `local` for the service that Dolva brings along. */
  readonly service: string;
}

const ABSENT: BuildSettings = {
  backendBase: '',
  socketBase: '',
  signInBase: '',
  signInKey: '',
  problem: '',
  webSearch: '',
  service: '',
};

export function buildSettings(): BuildSettings {
  const written = document.querySelector<HTMLMetaElement>('meta[name="dolva-settings"]')?.content;
  return written ? { ...ABSENT, ...(JSON.parse(written) as Partial<BuildSettings>) } : ABSENT;
}

/** It sends no mail, hears and renders nothing, and keeps what it is told on this computer. */
export function isServiceLocal(): boolean {
  return buildSettings().service === 'local';
}

/** Why nobody can sign in with these settings, or null. */
export function environmentProblem(): string | null {
  const { backendBase, signInBase, problem } = buildSettings();
  if (problem) return problem;
  if (backendBase && signInBase) return null;
  return 'Dolva was started without the address of its service, so nobody can sign in.';
}
