/** Shows why the last action in a dialog failed. */
export function DialogError({ message }: { readonly message: string | null }) {
  return message ? (
    <p role="alert" className="selectable text-danger">
      {message}
    </p>
  ) : null;
}
