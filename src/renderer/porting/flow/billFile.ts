/*
 * Decides from a file's name, size and reported type whether it can serve as a bill, and returns
 * either its MIME type or a message to show.
 */
import { BILL_MAX_BYTES, BILL_TYPES } from '#shared/lines/porting.ts'

/** Refuses a proof of the number before anything of it is read or sent. */
export function billFileCheck(name: string, size: number, type: string): { mime: string } | { error: string } {
  const extension = name.slice(name.lastIndexOf('.') + 1).toLowerCase()
  // A known extension wins over the reported type, which is only a fallback. `hasOwn` keeps a name
  // like “x.constructor” from matching an inherited property.
  const byName = Object.hasOwn(BILL_TYPES, extension) ? BILL_TYPES[extension] : undefined
  const mime = byName ?? Object.values(BILL_TYPES).find((known) => known === type)
  if (!mime) return { error: 'Upload the bill as a PDF, PNG or JPEG.' }
  if (size === 0) return { error: 'That file is empty.' }
  if (size > BILL_MAX_BYTES) {
    return {
      error:
        'That file is larger than 10 MB. Upload a smaller copy, or just the pages with your name, address and this number.',
    }
  }
  return { mime }
}
