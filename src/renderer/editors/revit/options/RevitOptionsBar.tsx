export function RevitOptionsBar() {
  return null;
}
