/** Time in ms for which toasts with a button stay, so that people can read them and reach the button. */
const BUTTON_TOAST_MS = 15_000;

/** Returns the options of a toast that offers something. */
export const toastButton = (label: string, onClick: () => void) => ({
  duration: BUTTON_TOAST_MS,
  action: { label, onClick },
});
