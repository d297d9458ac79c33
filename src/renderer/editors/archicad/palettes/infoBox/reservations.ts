export interface Reservation {
  /**
   * Archicad's name for the status: "Editable" if the user has reserved the element, "Locked" if someone else
   * has.
   */
  readonly status: string;
  readonly by: string | undefined;
}

export function reservationText(rows: readonly Reservation[]): string {
  if (rows.length === 0) return '…';
  const locked = rows.filter(({ status }) => status === 'Locked');
  if (locked.length > 0) {
    return `Reserved by ${[...new Set(locked.map(({ by }) => by ?? 'another user'))].join(', ')}`;
  }
  const own = rows.filter(({ status }) => status === 'Editable').length;
  if (own === rows.length) return 'Reserved by you';
  return own > 0 ? `${own} of ${rows.length} reserved by you` : 'Free';
}
