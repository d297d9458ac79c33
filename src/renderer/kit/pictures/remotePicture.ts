import { useEffect, useState } from 'react';
import { isHeavySvg } from './isHeavySvg';

const pictures = new Map<string, Promise<string>>();

/**
 * Returns a local address for an image on the web, because the page itself may not load any. The core loads
 * the image without cookies or anything else that identifies the user.
 */
export function remotePicture(address: string): Promise<string> {
  const known = pictures.get(address);
  if (known) return known;
  const type = /\.svg(?:$|[?#])/i.test(address) ? 'image/svg+xml' : '';
  const picture = dolva.fs
    .readUrlBuffer(address, crypto.randomUUID())
    // The core's responses are never in shared memory, which a blob would refuse.
    .then((bytes) => {
      if (type !== '' && isHeavySvg(bytes)) throw new Error(`The image would freeze the window: ${address}`);
      return URL.createObjectURL(new Blob([bytes as Uint8Array<ArrayBuffer>], { type }));
    });
  pictures.set(address, picture);
  picture.catch(() => pictures.delete(address));
  return picture;
}

/**
 * Returns the local address of an image, or null until it has loaded and if it can't be loaded. Only for
 * addresses that don't come from a document.
 */
export function useRemotePicture(address: string | null | undefined): string | null {
  const [loaded, setLoaded] = useState<{ readonly of: string; readonly picture: string } | null>(null);
  const isRemote = /^https?:/i.test(address ?? '');
  useEffect(() => {
    if (!address || !isRemote) return;
    let wanted = true;
    remotePicture(address).then(
      (picture) => wanted && setLoaded({ of: address, picture }),
      () => undefined,
    );
    return () => {
      wanted = false;
    };
  }, [address, isRemote]);
  if (!isRemote) return address || null;
  return loaded && loaded.of === address ? loaded.picture : null;
}
