/** Shell scripts that the build includes as text. */
declare module '*.sh?raw' {
  const script: string;
  export default script;
}
