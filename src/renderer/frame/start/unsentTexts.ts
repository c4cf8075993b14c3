import { plural } from '#shared/words.ts'

/** How often, and how many times, it looks whether the last texts have gone out. */
const LOOK_EVERY_MS = 300
const LOOKS = 10

/** Leaving a practice deletes the texts that still wait to go out. Most do within a moment. */
export async function waitForTexts(): Promise<number> {
  for (let looks = 1; ; looks += 1) {
    const unsent = await window.kivo.messages.countUnsent().catch(() => 0)
    if (unsent === 0 || looks === LOOKS) return unsent
    await new Promise((done) => setTimeout(done, LOOK_EVERY_MS))
  }
}

export const unsentWarning = (unsent: number, leaving: 'Signing out' | 'Switching'): string =>
  unsent === 1
    ? `1 text hasn’t gone out yet. ${leaving} deletes it.`
    : `${plural(unsent, 'text')} haven’t gone out yet. ${leaving} deletes them.`
