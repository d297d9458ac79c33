import { sha256Of } from '../../files/sha256';

/** What the hosted service answers with these files of the extension, which are current when there are none. */
export function extensionReply(version: string, contents: Readonly<Record<string, string>>): Response {
  const files = Object.entries(contents).map(([path, content]) => {
    const bytes = Buffer.from(content);
    return { path, content_b64: bytes.toString('base64'), sha256: sha256Of(bytes) };
  });
  return Response.json({ version, files });
}
