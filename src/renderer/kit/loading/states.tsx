import { CircleAlert } from 'lucide-react';
import type { ComponentType, ReactNode } from 'react';
import { cn } from '../cn';

interface StateProps {
  readonly title: ReactNode;
  /** The reason, or what the user can do about it. */
  readonly children?: ReactNode;
  readonly action?: ReactNode;
  readonly className?: string;
}

export interface EmptyStateProps extends StateProps {
  readonly icon?: ComponentType<{ className?: string; strokeWidth?: number }>;
}

/** Fills a panel that has nothing to show yet. */
export function EmptyState({ icon: Icon, ...rest }: EmptyStateProps) {
  return <State icon={Icon && <Icon className="size-6 text-ink-3" strokeWidth={1.5} />} {...rest} />;
}

/** Fills a panel whose content could not be loaded. The text can be selected and copied. */
export function ErrorState(props: StateProps) {
  return (
    <State role="alert" icon={<CircleAlert className="size-6 text-danger" strokeWidth={1.5} />} {...props} />
  );
}

interface InnerProps extends StateProps {
  readonly icon?: ReactNode;
  readonly role?: 'alert';
}

function State({ icon, role, title, children, action, className }: InnerProps) {
  return (
    <div
      role={role}
      className={cn(
        'flex h-full min-h-0 flex-col items-center justify-center gap-3 p-6 text-center',
        className,
      )}
    >
      {icon}
      <div className="max-w-90">
        <p className={cn('font-medium text-ink', role && 'selectable')}>{title}</p>
        {children && <div className={cn('mt-1 text-ink-2', role && 'selectable')}>{children}</div>}
      </div>
      {action}
    </div>
  );
}
