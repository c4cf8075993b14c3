const FIRST_BYTES = {
  'image/jpeg': [0xff, 0xd8, 0xff],
  'image/png': [0x89, 0x50, 0x4e, 0x47],
}

export type ImageKind = keyof typeof FIRST_BYTES

/** The picture type by its first bytes, whatever its name or sender claims. */
export function imageKindOf(bytes: Uint8Array): ImageKind | null {
  const kinds = Object.keys(FIRST_BYTES) as ImageKind[]
  return kinds.find((kind) => FIRST_BYTES[kind].every((byte, at) => bytes[at] === byte)) ?? null
}

export interface ImageSize {
  width: number
  height: number
}

/** Scales down, never up, until the long edge fits. No side ends below one pixel. */
export function fitWithin({ width, height }: ImageSize, maxEdge: number): ImageSize {
  const scale = Math.min(1, maxEdge / Math.max(width, height))
  const scaled = (edge: number) => Math.max(1, Math.round(edge * scale))
  return { width: scaled(width), height: scaled(height) }
}
