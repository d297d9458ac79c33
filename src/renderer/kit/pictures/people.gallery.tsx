import { Row } from '../gallery/Row';
import { Avatar, type AvatarProps, AvatarStack } from './Avatar';

const PEOPLE: readonly AvatarProps[] = [
  { userId: 'u1', name: 'Ada Lovelace', email: 'ada@example.com' },
  { userId: 'u2', name: 'Lina Bo', email: 'lina@example.com' },
  { userId: 'u3', email: 'eero@example.com' },
  { userId: 'u4', name: 'Kenzo', email: 'kenzo@example.com' },
  { userId: 'u5', name: 'Zaha H.', email: 'zaha@example.com' },
];

const PICTURE =
  'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8"><path fill="%23c98" d="M0 0h8v8H0z"/><path fill="%23643" d="M0 8 4 2l4 6z"/></svg>';

export default {
  Avatars: () =>
    (['circle', 'square'] as const).map((shape) => (
      <Row key={shape} label={shape}>
        {(['xs', 'sm', 'md'] as const).map((size) =>
          PEOPLE.slice(0, 4).map((person) => (
            <Avatar key={`${size} ${person.userId}`} {...person} size={size} shape={shape} />
          )),
        )}
        <Avatar name="With picture" src={PICTURE} shape={shape} />
        <Avatar name="Broken picture" src="data:," shape={shape} />
        <Avatar shape={shape} />
      </Row>
    )),
  Stacks: () => (
    <Row>
      <AvatarStack people={PEOPLE} />
      <AvatarStack people={PEOPLE.slice(0, 2)} size="md" />
      <AvatarStack people={PEOPLE} size="xs" onClick={() => undefined} />
    </Row>
  ),
};
