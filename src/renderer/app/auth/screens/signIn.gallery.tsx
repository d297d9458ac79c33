import type { ComponentProps } from 'react';
import { AuthStore } from '../AuthStore';
import { CodeStep } from './CodeStep';
import { EmailStep } from './EmailStep';
import { ProfileStep } from './ProfileStep';
import { SignInFrame } from './SignInFrame';

AuthStore.setState({ pendingEmail: 'ada@office.com' });

const Screen = (props: ComponentProps<typeof SignInFrame>) => (
  <div className="h-[calc(100vh-6rem)] overflow-hidden rounded-xl border">
    <SignInFrame {...props} />
  </div>
);

export default {
  'E-mail': () => (
    <Screen>
      <EmailStep />
    </Screen>
  ),
  Code: () => (
    <Screen>
      <CodeStep />
    </Screen>
  ),
  Profile: () => (
    <Screen settings>
      <ProfileStep />
    </Screen>
  ),
};
