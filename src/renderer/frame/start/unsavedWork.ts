import { countUnsaved } from '#renderer/data/saving/useSaver.ts'
import { andList, plural } from '#shared/values/words.ts'

/** How often, and how many times, it looks whether the last texts have gone out. */
const LOOK_EVERY_MS = 300
const LOOKS = 10

/** Of a password that was reset. The person may have no other device, and no backup. */
const OLD_KEYS = 'keys that may be the last ones to open older messages'

/** Null when it can't be read, which doesn't mean that there is nothing. */
type Count = number | null

const countOf = (count: () => Promise<number>): Promise<Count> => count().catch(() => null)

/** Most go out within a moment. */
async function waitFor(countUnsent: () => Promise<number>): Promise<Count> {
  for (let looks = 1; ; looks += 1) {
    const unsent = await countOf(countUnsent)
    if (!unsent || looks === LOOKS) return unsent
    await new Promise((done) => setTimeout(done, LOOK_EVERY_MS))
  }
}

/**
 * What only this computer has, so that leaving the practice deletes it: "2 texts that haven’t gone out and unsaved words in
 * 1 email". Empty when nothing would be lost.
 */
export async function unsavedWork(): Promise<string> {
  const { contacts, emailDrafts, forms, lineKeys, messages, secureChat } = window.kivo
  const [keys, texts, secure, photos, cards, emails, changed] = await Promise.all([
    countOf(async () => Number(await lineKeys.keysWait())),
    waitFor(messages.countUnsent),
    waitFor(secureChat.countUnsent),
    countOf(secureChat.countPhotos),
    waitFor(contacts.countUnsent),
    countOf(emailDrafts.count),
    countOf(forms.countDrafts),
  ])
  return andList(
    [
      lost(keys, OLD_KEYS, () => OLD_KEYS),
      lost(
        texts,
        'texts that haven’t gone out',
        (count) => `${plural(count, 'text')} that ${count === 1 ? 'hasn’t' : 'haven’t'} gone out`,
      ),
      lost(
        secure,
        'secure messages that may not have arrived',
        (count) => `${plural(count, 'secure message')} that may not have arrived`,
      ),
      lost(
        photos,
        'photos from secure chats that may not load again',
        (count) => `${plural(count, 'photo')} from secure chats that may not load again`,
      ),
      lost(
        cards,
        'changes to contacts that colleagues don’t have yet',
        (count) => `changes to ${plural(count, 'contact')} that colleagues don’t have yet`,
      ),
      lost(emails, 'unsaved words in emails', (count) => `unsaved words in ${plural(count, 'email')}`),
      lost(changed, 'unpublished changes to forms', (count) => `unpublished changes to ${plural(count, 'form')}`),
      lost(countUnsaved(), '', (count) => `unsaved changes on ${plural(count, 'page')}`),
    ].filter(Boolean),
  )
}

function lost(count: Count, what: string, counted: (count: number) => string): string {
  if (count === null) return `any ${what}`
  return count ? counted(count) : ''
}
