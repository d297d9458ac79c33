/** One movement of the agent's pointer, for the page that draws the pointer over the desktop. */
export interface OverlayEvent {
  readonly type:
    | 'status'
    | 'reset'
    | 'move'
    | 'click'
    | 'drag_start'
    | 'drag_move'
    | 'drag_end'
    | 'scroll'
    | 'type'
    | 'keypress';
  readonly x?: number;
  readonly y?: number;
  readonly instant?: boolean;
  readonly button?: string;
  readonly count?: number;
  readonly dx?: number;
  readonly dy?: number;
  readonly text?: string;
  readonly keys?: readonly string[];
  readonly target_app?: string | null;
}
