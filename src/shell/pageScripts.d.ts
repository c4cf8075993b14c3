declare module '*?script' {
  /** The file and what it imports, bundled into one script. */
  export const source: string
}
