/** Why what was just tried did not work. */
export function DialogError({ message }: { readonly message: string | null }) {
  return message ? (
    <p role="alert" className="selectable text-danger">
      {message}
    </p>
  ) : null;
}
