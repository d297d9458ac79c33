import { Image } from 'lucide-react';
import { useState } from 'react';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { remotePicture } from '../../../kit/pictures/remotePicture';

export interface RemoteImageProps {
  readonly address: string;
  readonly alt?: string;
}

/**
 * Shows an image from the web, but only loads it when the user asks for it. Otherwise a malicious text in a
 * file could make the agent send what it has read as a part of the address.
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
