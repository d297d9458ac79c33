import { Plus, Settings, Trash2 } from 'lucide-react';
import { Row } from '../gallery/Row';
import { GlassButton } from './GlassButton';

const VARIANTS = ['default', 'primary', 'ghost', 'destructive'] as const;
const SIZES = ['xs', 'sm', 'default', 'lg'] as const;

export default {
  Variants: () =>
    VARIANTS.map((variant) => (
      <Row key={variant} label={variant}>
        <GlassButton size="sm" variant={variant}>
          Save copy
        </GlassButton>
        <GlassButton size="sm" variant={variant}>
          <Plus />
          With icon
        </GlassButton>
        <GlassButton size="icon" variant={variant} aria-label="Settings">
          <Settings />
        </GlassButton>
        <GlassButton size="sm" variant={variant} disabled>
          Disabled
        </GlassButton>
        <GlassButton size="sm" variant={variant} busy>
          Save copy
        </GlassButton>
      </Row>
    )),
  Sizes: () =>
    SIZES.map((size) => (
      <Row key={size} label={size}>
        <GlassButton size={size}>New project</GlassButton>
        <GlassButton size={size} variant="primary">
          New project
        </GlassButton>
        <GlassButton size={size} variant="destructive">
          <Trash2 />
          Delete
        </GlassButton>
      </Row>
    )),
  'Lent to a link': () => (
    <GlassButton asChild size="sm">
      <a href="#buttons">All buttons</a>
    </GlassButton>
  ),
};
