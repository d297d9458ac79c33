import { useEffect, useState } from 'react';

const pictures = new Map<string, Promise<string>>();

/**
 * A picture of the web as an address of this page, which may load none from elsewhere by itself. The core gets
 * it, without cookies or anything else that tells who asks.
 */
export function remotePicture(address: string): Promise<string> {
  const known = pictures.get(address);
  if (known) return known;
  const type = /\.svg(?:$|[?#])/i.test(address) ? 'image/svg+xml' : '';
  const picture = dolva.fs
    .readUrlBuffer(address, crypto.randomUUID())
    // The core's answers never lie in shared memory, which a blob would refuse.
    .then((bytes) => URL.createObjectURL(new Blob([bytes as Uint8Array<ArrayBuffer>], { type })));
  pictures.set(address, picture);
  picture.catch(() => pictures.delete(address));
  return picture;
}

/** Null until it is there, and for a picture that can't be had. For addresses that no document can name. */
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
