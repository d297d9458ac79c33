import { Image } from 'lucide-react';
import { useState } from 'react';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import { GlassButton } from '../../../kit/GlassButton';
import { remotePicture } from '../../../kit/remotePicture';

export interface RemoteImageProps {
  readonly address: string;
  readonly alt?: string;
}

/**
 * A picture of the web, which loads once the person wants it: a text that somebody planted in a file could have
 * the agent write what it read into the address.
 */
export function RemoteImage({ address, alt }: RemoteImageProps) {
  const [state, setState] = useState<{ readonly picture?: string; readonly error?: string; busy?: boolean }>(
    {},
  );
  const host = URL.canParse(address) ? new URL(address).host : address;
  if (state.picture) return <img src={state.picture} alt={alt ?? ''} />;
  const load = () => {
    setState({ busy: true });
    remotePicture(address).then(
      (picture) => setState({ picture }),
      (error: unknown) => setState({ error: coreErrorMessage(error) }),
    );
  };
  return (
    <span className="inline-flex max-w-full flex-wrap items-center gap-x-2 gap-y-1 align-middle text-ink-3">
      <GlassButton size="xs" title={address} busy={state.busy} onClick={load}>
        <Image />
        Load picture from {host}
      </GlassButton>
      {state.error ?? alt}
    </span>
  );
}
