/*
 * Finds the size and the names of metadata blocks in a JPEG or PNG by walking its segments or
 * chunks, without touching the pixels. The image's kind picks the scanner, and both scanners stop
 * quietly where the bytes end, so a truncated file gives whatever was found until then.
 */
import { imageKindOf, type ImageSize } from '#shared/files/imageKinds.ts'

export interface ImageHeader {
  /** Null when the header names none, or a side of 0. */
  size: ImageSize | null
  /** The names of the metadata blocks. */
  metadata: string[]
}

const JPEG = { fill: 0xff, endOfImage: 0xd9, startOfScan: 0xda, app1: 0xe1, app13: 0xed, comment: 0xfe }
const APP1_NAMES: Record<string, string> = { Exif: 'EXIF', http: 'XMP' }
const PNG_METADATA = ['eXIf', 'tEXt', 'iTXt', 'zTXt', 'tIME']

/**
 * These markers stand alone. Reading a length after them would take the next marker for one.
 */
const hasNoLength = (marker: number) => marker === 0x01 || (marker >= 0xd0 && marker <= 0xd8)
/**
 * The three exceptions lie in the same range but carry no dimensions.
 */
const isStartOfFrame = (marker: number) => marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)

function scanJpeg(bytes: Buffer): ImageHeader {
  const header: ImageHeader = { size: null, metadata: [] }
  let at = 2
  while (at + 4 <= bytes.length && bytes[at] === JPEG.fill) {
    const marker = bytes.readUInt8(at + 1)
    if (marker === JPEG.fill || hasNoLength(marker)) {
      at += marker === JPEG.fill ? 1 : 2
      continue
    }
    // The length counts its own two bytes, so anything below 2 is malformed and ends the scan.
    const length = bytes.readUInt16BE(at + 2)
    if (marker === JPEG.endOfImage || marker === JPEG.startOfScan || length < 2) break
    // Unknown APP1 names are still listed, so that a caller who wants no metadata sees them.
    if (marker === JPEG.app1) header.metadata.push(APP1_NAMES[bytes.toString('latin1', at + 4, at + 8)] ?? 'APP1')
    if (marker === JPEG.app13) header.metadata.push('IPTC')
    if (marker === JPEG.comment) header.metadata.push('comment')
    if (isStartOfFrame(marker) && at + 9 <= bytes.length)
      header.size ??= { height: bytes.readUInt16BE(at + 5), width: bytes.readUInt16BE(at + 7) }
    at += 2 + length
  }
  return header
}

function scanPng(bytes: Buffer): ImageHeader {
  const header: ImageHeader = { size: null, metadata: [] }
  // Length, type and checksum take 12 bytes besides the data: an IHDR at 8 with 13 bytes of data
  // puts the next chunk at 33.
  for (let at = 8; at + 8 <= bytes.length; at += 12 + bytes.readUInt32BE(at)) {
    const type = bytes.toString('latin1', at + 4, at + 8)
    if (type === 'IEND') break
    if (PNG_METADATA.includes(type)) header.metadata.push(type)
    // A decoder goes by the first IHDR, so a second one must not make the image look smaller.
    if (type === 'IHDR' && at + 16 <= bytes.length)
      header.size ??= { width: bytes.readUInt32BE(at + 8), height: bytes.readUInt32BE(at + 12) }
  }
  return header
}

/** Reads a JPEG's or PNG's header without decoding anything. */
export function readImageHeader(bytes: Buffer): ImageHeader {
  const kind = imageKindOf(bytes)
  if (!kind) return { size: null, metadata: [] }
  const { size, metadata } = kind === 'image/png' ? scanPng(bytes) : scanJpeg(bytes)
  return { size: size?.width && size.height ? size : null, metadata }
}
