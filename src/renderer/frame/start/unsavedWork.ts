import { andList, plural } from '#shared/words.ts'

/** How often, and how many times, it looks whether the last texts have gone out. */
const LOOK_EVERY_MS = 300
const LOOKS = 10

/** Most texts go out within a moment. */
async function waitForTexts(): Promise<number> {
  for (let looks = 1; ; looks += 1) {
    const unsent = await window.kivo.messages.countUnsent().catch(() => 0)
    if (unsent === 0 || looks === LOOKS) return unsent
    await new Promise((done) => setTimeout(done, LOOK_EVERY_MS))
  }
}

/**
 * What only this computer has, so that leaving the practice deletes it: "2 texts that haven’t gone out and unsaved words in
 * 1 email". Empty when nothing would be lost.
 */
export async function unsavedWork(): Promise<string> {
  const { emailDrafts, forms } = window.kivo
  const [texts, emails, changed] = await Promise.all([
    waitForTexts(),
    emailDrafts.count().catch(() => 0),
    forms.countDrafts().catch(() => 0),
  ])
  return andList([
    ...(texts ? [`${plural(texts, 'text')} that ${texts === 1 ? 'hasn’t' : 'haven’t'} gone out`] : []),
    ...(emails ? [`unsaved words in ${plural(emails, 'email')}`] : []),
    ...(changed ? [`unpublished changes to ${plural(changed, 'form')}`] : []),
  ])
}
