import type { GuestWorld, PageSessions } from './PageSessions';

/** A picture that the page shows as a `data:` address, out of what the engine has loaded already. */
export async function pictureAddress(
  sessions: PageSessions,
  source: string,
  { frameId, sessionId }: GuestWorld,
): Promise<string> {
  if (/^data:/i.test(source)) return source;
  const { content, base64Encoded } = await sessions.call<{ content: string; base64Encoded: boolean }>(
    'Page.getResourceContent',
    { frameId, url: source },
    sessionId,
  );
  // Whoever draws it finds out by itself which kind of pixels they are; only drawings are text.
  if (base64Encoded) return `data:image/png;base64,${content}`;
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(content)}`;
}
