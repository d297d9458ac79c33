import { sha256Of } from '../../../node/sha256';

/**
 * Returns the hosted service's response with these files of the extension. No files mean that the installed
 * ones are current.
 */
export function extensionReply(version: string, contents: Readonly<Record<string, string>>): Response {
  const files = Object.entries(contents).map(([path, content]) => {
    const bytes = Buffer.from(content);
    return { path, content_b64: bytes.toString('base64'), sha256: sha256Of(bytes) };
  });
  return Response.json({ version, files });
}
