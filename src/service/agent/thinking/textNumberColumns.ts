/** Matches a number without a leading zero, which a postal code or a key may have. */
const NUMBER = /^[-+]?(?:0|[1-9]\d*|[1-9]\d{0,2}(?:[.,’' ]\d{3})+)(?:[.,]\d+)?$/;

/** Returns the headings of the columns that contain numbers written as texts, which Excel can't add up. */
export function textNumberColumns(rows: readonly (readonly unknown[])[]): readonly string[] {
  const [headings = [], ...body] = rows;
  return headings.flatMap((heading, column) => {
    const cells = body.map((row) => row[column] ?? '').filter((cell) => cell !== '');
    const isNumeric = cells.every((cell) => typeof cell === 'number' || NUMBER.test(String(cell).trim()));
    return isNumeric && cells.some((cell) => typeof cell === 'string') ? String(heading) : [];
  });
}
