import { useState } from 'react';
import { cn } from '../cn';
import { hashString, initials } from '../text/text';
import { useRemotePicture } from './remotePicture';

const AVATAR_COLORS = [
  '#4e3cd4',
  '#285bd9',
  '#0d7678',
  '#287a42',
  '#9c671a',
  '#a5374e',
  '#6931c9',
  '#4d5563',
] as const;

const SIZES = {
  xs: { box: 'size-5 text-[9px]', square: 'rounded-sm' },
  sm: { box: 'size-6 text-[10px]', square: 'rounded-md' },
  md: { box: 'size-8 text-[12px]', square: 'rounded-lg' },
} as const;

export interface AvatarProps {
  readonly id?: string | null;
  readonly userId?: string | null;
  readonly name?: string | null;
  readonly email?: string | null;
  readonly src?: string | null;
  readonly size?: keyof typeof SIZES;
  readonly shape?: 'circle' | 'square';
  readonly className?: string;
  readonly title?: string;
}

/** Returns a colour that is the same wherever this person is shown. */
export function avatarColor({ userId, id, email, name }: AvatarProps): string {
  const key = userId || id || email || name || '';
  // The remainder is always a valid index.
  return AVATAR_COLORS[hashString(key) % AVATAR_COLORS.length] as string;
}

export function Avatar(props: AvatarProps) {
  const { name, email, src, size = 'md', shape = 'circle', className, title } = props;
  const [brokenSrc, setBrokenSrc] = useState<string | null>(null);
  const picture = useRemotePicture(src);
  const label = title || name || email || undefined;
  return (
    <span
      role="img"
      aria-label={label}
      title={label}
      className={cn(
        'inline-flex shrink-0 items-center justify-center overflow-hidden font-bold text-white leading-none',
        SIZES[size].box,
        shape === 'circle' ? 'rounded-full' : SIZES[size].square,
        className,
      )}
      style={{ backgroundColor: avatarColor(props) }}
    >
      {picture && picture !== brokenSrc ? (
        <img
          src={picture}
          alt=""
          draggable={false}
          className="size-full object-cover"
          onError={() => setBrokenSrc(picture)}
        />
      ) : (
        initials(name, email)
      )}
    </span>
  );
}

export interface AvatarStackProps {
  readonly people: readonly AvatarProps[];
  readonly max?: number;
  readonly size?: keyof typeof SIZES;
  readonly className?: string;
  onClick?(): void;
}

export function AvatarStack({ people, max = 3, size = 'sm', className, onClick }: AvatarStackProps) {
  const names = people.map((person) => person.name || person.email).filter(Boolean);
  const left = people.length - max;
  const title = names.join(', ') || undefined;
  // More overlap would hide initials.
  const ring = 'ring-2 ring-canvas not-first:-ml-0.5';
  const content = (
    <>
      {people.slice(0, max).map((person, index) => (
        <Avatar
          // Two people may have no id at all, so the index is the key.
          // biome-ignore lint/suspicious/noArrayIndexKey: avatars keep no state that must follow a person.
          key={index}
          {...person}
          size={size}
          className={cn(ring, person.className)}
        />
      ))}
      {left > 0 && (
        <span
          className={cn(
            'inline-flex shrink-0 items-center justify-center rounded-full bg-raised font-medium text-ink-2 tabular-nums leading-none',
            SIZES[size].box,
            ring,
          )}
        >
          +{left}
        </span>
      )}
    </>
  );
  const look = cn('inline-flex items-center rounded-full', className);
  return onClick ? (
    <button type="button" title={title} className={look} onClick={onClick}>
      {content}
    </button>
  ) : (
    <span title={title} className={look}>
      {content}
    </span>
  );
}
