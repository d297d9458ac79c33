/**
 * Addresses of the hosted service and related services. The core writes them into the page's HTML, because a
 * local service uses any free port.
 */
export interface BuildSettings {
  /** Base URL of the REST API, ending in `/api/v1`. */
  readonly backendBase: string;
  /** Base URL of the socket endpoints `/ws/chats/<chat>`. */
  readonly socketBase: string;
  /** Base URL of the sign-in service, ending in `/auth/v1`. */
  readonly signInBase: string;
  /** Public client key of the sign-in service. Empty if it requires none. */
  readonly signInKey: string;
  /** Reason why the service could not be started. Empty if it is running. */
  readonly problem: string;
  /** URL of the web search, which takes the search text in the parameter `q`. */
  readonly webSearch: string;
  /** `local` for the service that is included in Dolva. */
  readonly service: string;
  /** Language of the system, as the core reads it. It tells the encoding of texts without Unicode. */
  readonly language: string;
}

const ABSENT: BuildSettings = {
  backendBase: '',
  socketBase: '',
  signInBase: '',
  signInKey: '',
  problem: '',
  webSearch: '',
  service: '',
  language: '',
};

export function buildSettings(): BuildSettings {
  const written = document.querySelector<HTMLMetaElement>('meta[name="dolva-settings"]')?.content;
  return written ? { ...ABSENT, ...(JSON.parse(written) as Partial<BuildSettings>) } : ABSENT;
}

/**
 * Whether the service runs on this computer. It stores all data locally, and can't send e-mails, transcribe
 * speech or render images.
 */
export function isServiceLocal(): boolean {
  return buildSettings().service === 'local';
}

/** Returns the reason why these settings prevent any sign-in, or null. */
export function environmentProblem(): string | null {
  const { backendBase, signInBase, problem } = buildSettings();
  if (problem) return problem;
  if (backendBase && signInBase) return null;
  return 'Dolva was started without the address of its service, so nobody can sign in.';
}
