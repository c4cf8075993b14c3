/**
 * Turns a Blob into bare base64 text by way of a data URL, and rejects with one message whether
 * reading fails or takes over 30 seconds.
 */
const LIMIT_MS = 30_000

/** A chosen file's bytes, as the bridge takes them. */
export function readAsBase64(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    const timer = setTimeout(() => reader.abort(), LIMIT_MS)
    const fail = () => reject(new Error('That file couldn’t be read.'))
    // A data URL is `data:<type>;base64,<payload>`, so the part after the comma is the payload;
    // without a comma the result is an empty string.
    reader.onload = () => resolve(typeof reader.result === 'string' ? (reader.result.split(',')[1] ?? '') : '')
    reader.onabort = fail
    reader.onerror = fail
    reader.onloadend = () => clearTimeout(timer)
    reader.readAsDataURL(file)
  })
}
