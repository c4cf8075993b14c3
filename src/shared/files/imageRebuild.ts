import type { ImageKind } from './imageKinds.ts'

/** A received picture, for the hidden page to re-encode. */
export interface ImageRebuildJob {
  id: number
  bytes: Uint8Array
  mime: ImageKind
  maxInputEdge: number
  maxInputPixels: number
  maxOutputEdge: number
  maxOutputBytes: number
  /** From 0 to 1. */
  jpegQuality: number
}

export type ImageRebuildResult =
  | { id: number; ok: true; bytes: Uint8Array; mime: string; width: number; height: number }
  | { id: number; ok: false; reason: 'decode_failed' | 'too_many_pixels' }
