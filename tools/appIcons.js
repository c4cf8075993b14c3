// Makes the icons by which the desktop shows the application, from the logo. Run it after a change to the logo.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'

import sharp from 'sharp'

const ICONS = 'src/main/icons'
const logo = readFileSync('src/renderer/ui/pictures/logo-small.svg', 'utf8')
const draw = (svg, size) =>
  sharp(Buffer.from(svg), { density: (72 * size) / 24 })
    .resize(size, size)
    .png()
    .toBuffer()

mkdirSync(ICONS, { recursive: true })
// Docks may be dark: there the mark stands on a tile of its own.
const tile = '<rect width="24" height="24" rx="5" fill="#fff"/><g transform="translate(4 4) scale(.667)">'
const onTile = logo.replace('<path', `${tile}<path`).replace('</svg>', '</g></svg>')
writeFileSync(`${ICONS}/icon.png`, await draw(onTile, 256))
// macOS takes the shape alone, and colours it to suit its menu bar.
writeFileSync(`${ICONS}/trayTemplate.png`, await draw(logo.replace(/#\w{6}/g, '#000'), 18))
writeFileSync(`${ICONS}/tray.ico`, await ico([16, 24, 32, 48]))
// The browser asks for the window's icon again at every change of the page, and takes ten times as long over a drawing.
writeFileSync('src/renderer/ui/pictures/window-icon.png', await draw(logo, 64))

/** A table of pictures, and the pictures. */
async function ico(sizes) {
  const pictures = await Promise.all(sizes.map((size) => draw(logo, size)))
  const table = Buffer.alloc(6 + 16 * sizes.length)
  table.writeUInt16LE(1, 2)
  table.writeUInt16LE(sizes.length, 4)
  let start = table.length
  pictures.forEach((picture, index) => {
    const entry = 6 + 16 * index
    table.writeUInt8(sizes[index], entry)
    table.writeUInt8(sizes[index], entry + 1)
    table.writeUInt16LE(1, entry + 4)
    table.writeUInt16LE(32, entry + 6)
    table.writeUInt32LE(picture.length, entry + 8)
    table.writeUInt32LE(start, entry + 12)
    start += picture.length
  })
  return Buffer.concat([table, ...pictures])
}
