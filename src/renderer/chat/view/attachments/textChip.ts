/** Classes of a file or a command inside a text. */
export const TEXT_CHIP =
  'inline-flex items-center gap-1 rounded-sm bg-hover px-1.5 align-bottom text-base leading-5.5 [&_svg]:size-3.5';
