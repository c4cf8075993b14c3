declare module '*?script' {
  /** The file and what it imports, bundled into one script. */
  export const source: string
}

declare module '*?raw' {
  const text: string
  export default text
}

declare module '*.woff2?inline' {
  const dataUrl: string
  export default dataUrl
}
