/*
 * Holds the rules for quick replies: how long the words may be, what they must not contain, and
 * how an item moves within the list.
 */
import type { QuickReplyWords } from '#shared/messages/quickReplies.ts'
import { placeholdersIn } from '#shared/practice/placeholders.ts'
import { andList } from '#shared/values/words.ts'

const problem = (text: string, most: number, blank: string): string | null => {
  // Measured after trimming, so spaces alone count as blank.
  const { length } = text.trim()
  if (length === 0) return blank
  return length > most ? `Up to ${most} characters.` : null
}

/** Clients would read "Hi {first_name}". */
export function unfilled(body: string): string | null {
  const found = placeholdersIn(body)
  return found.length > 0 ? `A quick reply can’t fill in ${andList(found)}.` : null
}

/**
 * Placeholders are looked for only once the length is right, so the message shows one error at a
 * time.
 */
export const quickReplyErrors = ({ label, body }: QuickReplyWords) => ({
  label: problem(label, 40, 'Give the button a label.'),
  body: problem(body, 1000, 'Write the message.') ?? unfilled(body),
})

/** The list with one item moved; null when nothing moves. */
export function moveItem<Item>(items: readonly Item[], from: number, to: number): Item[] | null {
  const item = items[from]
  // A target past the end becomes the last place: moving item 0 to 9 in a list of 3 puts it at 2.
  const place = Math.min(to, items.length - 1)
  return item === undefined || place < 0 || place === from ? null : items.toSpliced(from, 1).toSpliced(place, 0, item)
}
