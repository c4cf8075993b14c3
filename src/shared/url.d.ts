// Of the web platform, Node and the pages both have these. Only this tree reads the file: the others have their own types.

interface URLSearchParams {
  get: (name: string) => string | null
  keys: () => IterableIterator<string>
}

declare class URL {
  constructor(url: string, base?: string | URL)
  static canParse(url: string, base?: string | URL): boolean
  readonly href: string
  readonly origin: string
  readonly protocol: string
  readonly username: string
  readonly password: string
  readonly host: string
  readonly hostname: string
  readonly port: string
  readonly pathname: string
  readonly search: string
  readonly searchParams: URLSearchParams
  readonly hash: string
}

declare function structuredClone<Value>(value: Value): Value

/** A file that crosses the bridge. */
interface Blob {
  readonly size: number
  readonly type: string
}
