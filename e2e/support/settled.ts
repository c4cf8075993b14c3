import type { Page } from 'playwright-core'
import { expect, vi } from 'vitest'

import { soon } from './steps.ts'

/** Counts what still fades or slides, but not spinners, which never end. */
const MOVING = `document.getAnimations()
  .filter(({ effect, playState }) => playState === 'running' && effect.getComputedTiming().iterations !== Infinity).length`

/** Waits until nothing on the page is loading or moving any more, and gives its words. */
export async function settled(page: Page): Promise<string> {
  let words = ''
  await vi.waitFor(
    async () => {
      const [last, now] = [words, await page.locator('body').innerText()]
      words = now
      expect(now).toBe(last)
      expect(await page.locator('[aria-busy="true"]').count()).toBe(0)
      expect(await page.evaluate(MOVING)).toBe(0)
    },
    { ...soon, interval: 300 },
  )
  return words
}

/** Confirms in a dialog that has just been opened. Until it is in place, its buttons would move away under the press. */
export async function confirm(page: Page, name: string): Promise<void> {
  const dialog = page.getByRole('dialog')
  await dialog.waitFor()
  await settled(page)
  await dialog.getByRole('button', { name, exact: true }).click()
}

/** Chooses from a list that opens. Until it is in place, another option may slip under the press. */
export async function choose(page: Page, field: string, option: string): Promise<void> {
  await page.getByRole('combobox', { name: field, exact: true }).click(soon)
  await settled(page)
  await page.locator('.ant-select-dropdown:visible').getByTitle(option, { exact: true }).click(soon)
}

/** A missing value, an id or a broken part of the page. */
const NONSENSE =
  /undefined|\bnull\b|\bNaN\b|Invalid Date|\[object |[\da-f]{8}-[\da-f]{4}-|kivo:\w|willow-\w|form_[\da-f]|stopped working/

export const nonsenseIn = (words: string): string[] => words.split('\n').filter((line) => NONSENSE.test(line))
