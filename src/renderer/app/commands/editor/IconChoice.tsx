import { RadioGroup } from 'radix-ui';
import { COMMAND_ICONS } from '../CommandIcon';

export interface IconChoiceProps {
  readonly value: string;
  readonly onChange: (icon: string) => void;
}

export function IconChoice({ value, onChange }: IconChoiceProps) {
  return (
    <div>
      <div aria-hidden="true" className="mb-1 font-medium text-sm">
        Icon
      </div>
      <RadioGroup.Root
        aria-label="Icon"
        value={value}
        onValueChange={onChange}
        className="-ml-1.5 flex flex-wrap gap-0.5"
      >
        {[...COMMAND_ICONS].map(([name, Icon]) => (
          <RadioGroup.Item
            key={name}
            value={name}
            title={name}
            aria-label={name}
            className="grid size-8 place-items-center rounded-md text-ink-3 transition-colors hover:bg-hover hover:text-ink data-[state=checked]:bg-strong data-[state=checked]:text-on-strong"
          >
            <Icon aria-hidden="true" className="size-4" />
          </RadioGroup.Item>
        ))}
      </RadioGroup.Root>
    </div>
  );
}
