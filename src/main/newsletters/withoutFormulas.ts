/** A separator, or the start of the file, and the cell after it. */
const CELL = /(^(?:\u00EF\u00BB\u00BF)?|,|\r\n?|\n)("[^"]*(?:""[^"]*)*"|[^",\r\n]*)/g

/** A phone number or a negative number computes nothing. */
const isFormula = (text: string) => /^\s*[=+@-]/.test(text) && !/^[+-]?[\d\s().-]*$/.test(text)

/**
 * Anybody can subscribe under a name that a spreadsheet would run, such as a link that takes the other addresses along. With
 * an apostrophe before it, it stays text. Every other byte of the CSV file stays as it is.
 */
export function withoutFormulas(csv: Uint8Array): Buffer {
  const text = Buffer.from(csv).toString('latin1')
  const safe = text.replaceAll(CELL, (whole, separator: string, cell: string) => {
    const quote = cell.startsWith('"') ? '"' : ''
    return isFormula(quote ? cell.slice(1, -1) : cell) ? `${separator}${quote}'${cell.slice(quote.length)}` : whole
  })
  return Buffer.from(safe, 'latin1')
}
