import { PNG } from 'pngjs'

/** Width, height and pixels of four bytes: opacity, red, green, blue. */
export type Pixmap = [width: number, height: number, pixels: Buffer]

/** The pictures of a PNG or ICO file, as a tray takes them. */
export function trayIcon(file: Buffer): Pixmap[] {
  return pngsIn(file).map((png) => {
    const { width, height, data } = PNG.sync.read(png)
    const pixels = Buffer.alloc(data.length)
    for (let at = 0; at < data.length; at += 4) {
      pixels.writeUInt32BE(((data.readUInt32BE(at) >>> 8) | ((data[at + 3] ?? 0) << 24)) >>> 0, at)
    }
    return [width, height, pixels]
  })
}

/** An ICO file begins with a table of its pictures; the older kind of picture, a bitmap, is passed over. */
function pngsIn(file: Buffer): Buffer[] {
  if (isPng(file)) return [file]
  const entries = Array.from({ length: file.readUInt16LE(4) }, (_, index) => 6 + 16 * index)
  return entries
    .map((entry) => {
      const [size, start] = [file.readUInt32LE(entry + 8), file.readUInt32LE(entry + 12)]
      return file.subarray(start, start + size)
    })
    .filter(isPng)
}

const isPng = (bytes: Buffer) => bytes.subarray(1, 4).toString('latin1') === 'PNG'
