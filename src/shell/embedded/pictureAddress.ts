import type { GuestWorld, PageSessions } from './PageSessions';

/** Returns an image of the web page as a `data:` URL. Uses the data that the browser has already loaded. */
export async function pictureAddress(
  sessions: PageSessions,
  source: string,
  { frameId, sessionId }: GuestWorld,
): Promise<string> {
  if (/^data:/i.test(source)) return source;
  const { content, base64Encoded } = await sessions.sendTo(sessionId, 'Page.getResourceContent', {
    frameId,
    url: source,
  });
  // The type of a bitmap doesn't matter, because decoders detect it. Only SVG images are returned as text.
  if (base64Encoded) return `data:image/png;base64,${content}`;
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(content)}`;
}
