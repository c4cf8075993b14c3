import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'

const LETTER: [number, number] = [612, 792]
// By its full name, so that a bundled benchmark finds it too.
const SCAN = createRequire(import.meta.url).resolve('#standin/fax/scannedPage.g4')

/** A heading and lines of text, or a scan as a fax machine sends it (CCITT Group 4, 1728 by 2236 pixels). */
export type Sheet = string[] | 'scan'

// Loaded on first use, since most runs never see a fax.
const library = () => import('@cantoo/pdf-lib')

export async function pdfOf(sheets: Sheet[]): Promise<Buffer> {
  const { PDFDocument, StandardFonts, concatTransformationMatrix, drawObject } = await library()
  const pdf = await PDFDocument.create()
  const font = await pdf.embedFont(StandardFonts.Helvetica)
  const known = new Set(font.getCharacterSet())
  const printable = (line: string) => line.replaceAll(/./gsu, (one) => (known.has(one.codePointAt(0) ?? 0) ? one : ' '))

  for (const sheet of sheets) {
    const page = pdf.addPage(LETTER)
    if (sheet === 'scan') {
      const [Width, Height] = [1728, 2236]
      const image = pdf.context.stream(readFileSync(SCAN), {
        Type: 'XObject',
        Subtype: 'Image',
        Width,
        Height,
        ColorSpace: 'DeviceGray',
        BitsPerComponent: 1,
        Filter: 'CCITTFaxDecode',
        DecodeParms: { K: -1, Columns: Width, Rows: Height },
      })
      const name = page.node.newXObject('Scan', pdf.context.register(image))
      page.pushOperators(concatTransformationMatrix(LETTER[0], 0, 0, LETTER[1], 0, 0), drawObject(name))
      continue
    }
    const [heading = '', ...lines] = sheet.map(printable)
    page.drawText(heading, { x: 60, y: 710, size: 24, font })
    page.drawText(lines.join('\n'), { x: 60, y: 670, size: 12, lineHeight: 20, maxWidth: 492, font })
  }
  return Buffer.from(await pdf.save())
}

/** What goes over the line: the cover, if any, and then the document. Null when the document can't be read. */
export async function withCover(document: Buffer, cover: string[] | null) {
  const { PDFDocument } = await library()
  try {
    const pdf = await PDFDocument.load(document, { password: '' })
    const pages = pdf.getPageCount()
    if (!cover) return { pages, file: document }
    const [first] = await pdf.copyPages(await PDFDocument.load(await pdfOf([cover])), [0])
    pdf.insertPage(0, first)
    return { pages, file: Buffer.from(await pdf.save()) }
  } catch {
    return null
  }
}
