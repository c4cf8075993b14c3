import { readDialled } from '#shared/clients/phone.ts'
import { MAX_RECIPIENTS } from '#shared/messages/bulkTexts.ts'

export interface ReadNumbers {
  /** E.164, each once, without those already listed. */
  numbers: string[]
  /** Pieces that are no US number, as they were typed. */
  unread: string[]
  /** Numbers beyond the limit. */
  over: string[]
}

/**
 * Commas and line breaks separate numbers; a blank does so only where the whole piece isn't one number, since numbers
 * hold blanks themselves.
 */
export function readNumbers(text: string, listed: readonly string[]): ReadNumbers {
  const found: string[] = []
  const unread: string[] = []
  const take = (piece: string) => {
    const dialled = readDialled(piece)
    if (dialled.kind !== 'us') return false
    found.push(dialled.number)
    return true
  }
  for (const piece of text.split(/[,;\n\r\t]/).map((one) => one.trim())) {
    if (!piece || take(piece)) continue
    const words = piece.split(/\s+/)
    const numbers = words.map((word) => readDialled(word))
    // "+44 20 7946 0958" holds ten digits that belong to somebody else, so all of its words must be numbers.
    if (numbers.every(({ kind }) => kind === 'us')) words.forEach(take)
    else unread.push(piece)
  }
  const fresh = [...new Set(found)].filter((number) => !listed.includes(number))
  const room = MAX_RECIPIENTS - listed.length
  return { numbers: fresh.slice(0, room), unread, over: fresh.slice(room) }
}
