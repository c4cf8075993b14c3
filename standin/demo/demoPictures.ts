import { PNG } from 'pngjs'

function draw(width: number, height: number, colorAt: (x: number, y: number) => number): Buffer {
  const png = new PNG({ width, height })
  for (let at = 0; at < width * height; at++)
    png.data.writeUInt32BE(colorAt(at % width, Math.floor(at / width)), at * 4)
  return PNG.sync.write(png)
}

/** A looping pen stroke that differs with the name, as a data URL. */
export function drawnSignature(name: string): string {
  const [width, height] = [560, 160]
  const ink = new Set<number>()
  for (let step = 0; step < 1; step += 0.0002) {
    const turn = step * name.length * 2 * Math.PI
    const reach = 22 + 30 * Math.abs(Math.sin(step * 5 + name.length)) ** 6
    const x = Math.round(40 + step * 470 + 20 * Math.cos(turn))
    const y = Math.round(92 - step * 18 - reach * Math.sin(turn))
    for (let dot = 0; dot < 9; dot++) ink.add((y + Math.floor(dot / 3)) * width + x + (dot % 3))
  }
  const png = draw(width, height, (x, y) => (ink.has(y * width + x) ? 0x1f2937ff : 0))
  return `data:image/png;base64,${png.toString('base64')}`
}

/** A card with a colored band and grey lines in place of words. */
export const insuranceCard = (): Buffer =>
  draw(480, 300, (x, y) =>
    y < 70 ? 0x2f6fb5ff : y > 100 && y % 40 < 12 && x > 30 && x < 420 - y ? 0xb8c0ccff : 0xffffffff,
  )

const AVATAR_COLORS = [
  0x2fb5a8ff, 0x2f6fb5ff, 0x8a5bc7ff, 0xc7785bff, 0x5b9e4fff, 0xb54f7dff, 0xc79a3bff, 0x4f6480ff, 0x3b9ec7ff,
]

/** One of the stock pictures of website chats: a head and shoulders on a color of its own. */
export const stockAvatar = (number: number): Buffer =>
  draw(128, 128, (x, y) => {
    const head = Math.hypot(x - 64, y - 50) < 22
    const shoulders = Math.hypot(x - 64, (y - 122) * 0.9) < 42
    return head || shoulders ? 0xffffffff : (AVATAR_COLORS[number - 1] ?? 0x888888ff)
  })
