// How values cross between a page and this process: as JSON, with markers for what JSON can't represent. Both ends use
// it.

export interface Base64 {
  encode: (bytes: Uint8Array) => string
  decode: (text: string) => Uint8Array
}

/** A marked value holds at least one mark; only then does the receiver look for them. */
export interface Packed {
  marked: boolean
  value: unknown
}

/** A file travels beside the messages, in pieces, and ahead of the one that names it by this number. */
export interface PackedFile {
  id: number
  file: Blob
}

const MARK = '$'
const PIECE = 65_536
const FILE_PIECE_BYTES = (PIECE / 4) * 3
const NO_FILES: readonly PackedFile[] = []
const ENOUGH = 8_000

// Taken before any page script can replace them.
const { isArray } = Array
const { keys } = Object
const { isFinite } = Number
const { Blob } = globalThis

type Fields = Record<string, unknown>

export function createPacker({ encode, decode }: Base64) {
  let arrived: Record<number, Blob[]> = {}
  let files = NO_FILES
  let lastFile = 0

  function packFile(file: Blob): unknown {
    files = [...files, { id: (lastFile += 1), file }]
    return { [MARK]: 'file', is: lastFile, type: file.type }
  }

  function unpackFile({ is, type }: Fields): Blob {
    const pieces = arrived[Number(is)] ?? []
    delete arrived[Number(is)]
    return new Blob(pieces, { type: String(type) })
  }

  function pack(value: unknown): unknown {
    if (value === undefined) return { [MARK]: 'undefined' }
    if (typeof value === 'number' && !isFinite(value)) return { [MARK]: 'number', is: `${value}` }
    if (typeof value === 'function' || typeof value === 'symbol' || typeof value === 'bigint') throw notSendable(value)
    if (typeof value !== 'object' || value === null) return value
    if (value instanceof Uint8Array) return { [MARK]: 'bytes', is: encode(value) }
    if (value instanceof Blob) return packFile(value)
    if (value instanceof ArrayBuffer || value instanceof Map || value instanceof Set) throw notSendable(value)
    return isArray(value) ? packList(value) : packRecord(value as Fields)
  }

  // Most values hold nothing to mark; they are handed on as they are, without a copy.
  function packList(list: unknown[]): unknown[] {
    let copy: unknown[] | null = null
    for (let at = 0; at < list.length; at += 1) {
      const packed = pack(list[at])
      if (packed !== list[at]) copy ??= [...list]
      if (copy) copy[at] = packed
    }
    return copy ?? list
  }

  function packRecord(record: Fields): unknown {
    let copy: Fields | null = null
    for (const key of keys(record)) {
      const value = record[key]
      if (value === undefined) continue
      const packed = pack(value)
      if (packed !== value) copy ??= { ...record }
      if (copy) copy[key] = packed
    }
    return MARK in record ? { [MARK]: 'record', is: copy ?? record } : (copy ?? record)
  }

  function unpack(value: unknown): unknown {
    if (typeof value !== 'object' || value === null) return value
    if (isArray(value)) return unpackAll(value)
    const { [MARK]: mark, is } = value as Fields
    if (mark === 'undefined') return undefined
    if (mark === 'number') return Number(is)
    if (mark === 'bytes') return decode(String(is))
    if (mark === 'file') return unpackFile(value as Fields)
    return unpackAll((mark === 'record' ? is : value) as Fields)
  }

  function unpackAll<T extends unknown[] | Fields>(holder: T): T {
    for (const key of keys(holder)) (holder as Fields)[key] = unpack((holder as Fields)[key])
    return holder
  }

  return {
    pack: (value: unknown): Packed & { files: readonly PackedFile[] } => {
      files = NO_FILES
      const packed = pack(value)
      return { marked: packed !== value, value: packed, files }
    },
    unpack: ({ marked, value }: Packed): unknown => (marked ? unpack(value) : value),
    /** Sends the file's pieces one after the other. Whole, it would block the page for as long as it takes to copy. */
    sendFile: async ({ id, file }: PackedFile, send: (id: number, text: string) => unknown): Promise<void> => {
      for (let from = 0; from < file.size; from += FILE_PIECE_BYTES)
        await send(id, encode(new Uint8Array(await file.slice(from, from + FILE_PIECE_BYTES).arrayBuffer())))
    },
    /** Each piece becomes a small blob at once, so that joining them copies nothing. */
    takePiece: (id: number, text: string): void => {
      const pieces = (arrived[id] ??= [])
      pieces[pieces.length] = new Blob([decode(text) as Uint8Array<ArrayBuffer>])
    },
    /** The next document counts its files from one again. */
    dropPieces: (): void => void (arrived = {}),
  }
}

function notSendable(value: unknown): Error {
  return new Error(`A ${typeof value === 'object' ? value?.constructor.name : typeof value} can’t cross the bridge`)
}

/** The browser handles several short strings much faster than a long one. No piece ends inside a character. */
export function piecesOf(text: string): string[] {
  if (text.length <= PIECE) return [text]
  const pieces: string[] = []
  for (let from = 0; from < text.length;) {
    let to = from + PIECE
    const last = text.charCodeAt(to - 1)
    if (last >= 0xd800 && last < 0xdc00) to -= 1
    pieces.push(text.slice(from, to))
    from = to
  }
  return pieces
}

/**
 * Gathers the entries of one step into one message, which costs the browser as much as each of them would. What is long
 * enough leaves at once, so that one process reads while the other writes.
 */
export function createBatch(afterThisStep: (flush: () => void) => void, send: (pieces: string[]) => void) {
  let entries = ''

  function flush() {
    if (entries === '') return
    const pieces = piecesOf(`[${entries}]`)
    entries = ''
    send(pieces)
  }

  function add(entry: string) {
    if (entries === '') afterThisStep(flush)
    entries += entries === '' ? entry : `,${entry}`
    if (entries.length > ENOUGH) flush()
  }

  return { add, flush }
}
