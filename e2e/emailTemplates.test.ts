import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import { emailContentOf } from '#standin/email/emailContentRecords.ts'
import { emailOf } from '#standin/email/emailRecords.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { filesWith } from './support/filesWith.ts'
import { unlock } from './support/signIn.ts'
import { button, go, run, soon } from './support/steps.ts'

async function withEmail() {
  const { service, kivo, page } = await atTheDesk()
  // The practice needs an address that already works, as these tests skip the setup of one.
  Object.assign(emailOf(service.world, 'willow'), { offered: true, address: 'willow@mail.kivo.example' })
  return { kivo, page, templates: emailContentOf(service.world, 'willow').templates }
}

async function openTemplates(page: Page) {
  // Also called right after an unlock, when the window may not be ready to go anywhere yet.
  await page.getByRole('complementary', { name: 'Main' }).waitFor()
  await go(page, '/settings?tab=email-templates')
  await button(page, 'New template').waitFor()
}

test('a template with words, a link and a button is written by keyboard alone', async () => {
  const { page, templates } = await withEmail()
  await openTemplates(page)
  const { keyboard } = page
  // Names the focused element roughly as a screen reader would: by its `aria-label`, else its
  // label, else its own text.
  async function focused(): Promise<string> {
    // On its way past the preview, which is a process of its own, the focus is nowhere for a moment.
    await vi.waitUntil(() => page.evaluate<boolean>('document.activeElement !== document.body'), soon)
    return page.evaluate(`(() => {
      const { ariaLabel, labels, textContent } = document.activeElement
      return ariaLabel ?? labels?.[0]?.textContent ?? textContent
    })()`)
  }
  // Presses first and looks afterwards, so an element that already has the focus is found only
  // after going round. Names are matched by their beginning, and 80 presses without a match fail
  // the test instead of running on for ever.
  async function tabTo(name: string, key = 'Tab') {
    for (let presses = 0; presses < 80; presses += 1) {
      await keyboard.press(key)
      if ((await focused()).startsWith(name)) return
    }
    throw new Error(`The keyboard never reached ${name}`)
  }

  await tabTo('New template')
  await keyboard.press('Enter')
  await page.getByLabel('Name', { exact: true }).waitFor()
  await tabTo('Name')
  await keyboard.type('Welcome')
  await tabTo('Secure message')
  // Moves from “Secure message” to the next choice, which is saved as `regular`.
  await keyboard.press('ArrowRight')
  await tabTo('Subject')
  await keyboard.type('Good to meet you')

  await tabTo('Heading, 1 of 2')
  await keyboard.press('Enter')
  await page.getByRole('textbox', { name: 'Heading' }).waitFor()
  // Selects the words the heading came with, so that typing replaces them.
  await keyboard.press('Control+A')
  await keyboard.type('Welcome')
  await keyboard.press('Escape')
  // Escape has to give the focus back to the block, or the arrow key that follows would not move
  // on to the text.
  await expect.poll(focused, soon).toContain('Heading, 1 of 2')
  await keyboard.press('ArrowDown')
  await keyboard.press('Enter')
  await page.getByRole('textbox', { name: 'Text' }).waitFor()
  // Added behind the greeting the text came with. The marks are turned into parts: `**read**` is
  // saved as a bold “read”, and the brackets as a link.
  await keyboard.type(' **read** [this](https://willow.example)')
  await keyboard.press('Escape')
  await expect.poll(focused, soon).toContain('Text, 2 of 2')
  // Doubles the block, so “2 of 2” becomes “3 of 3”, and Delete takes the copy away again. The
  // saved template therefore has a single text.
  await keyboard.press('Control+D')
  await expect.poll(focused, soon).toContain('Text, 3 of 3')
  await keyboard.press('Delete')
  await expect.poll(focused, soon).toContain('Text, 2 of 2')

  await tabTo('Button')
  await keyboard.press('Enter')
  await page.getByRole('textbox', { name: 'Button words' }).waitFor()
  await keyboard.press('Escape')
  await expect.poll(focused, soon).toContain('Button, 3 of 3')
  // Tab passes over a disabled button, so `tabTo` would never reach this one before it is enabled.
  await vi.waitUntil(() => page.getByRole('button', { name: 'Save template' }).isEnabled(), soon)
  await tabTo('Save template')
  await keyboard.press('Enter')
  await page.getByText('Template saved.').waitFor()

  expect(templates.at(-1)).toMatchObject({
    name: 'Welcome',
    sends_as: 'regular',
    subject: 'Good to meet you',
    spec: {
      v: 1,
      style: { font: 'sans', logo: true },
      blocks: [
        { type: 'heading', level: 1, text: [{ t: 'text', value: 'Welcome' }] },
        {
          type: 'text',
          text: [
            { t: 'text', value: 'Hi ' },
            { t: 'field', name: 'first_name', fallback: 'there' },
            { t: 'text', value: ', ' },
            { t: 'text', value: 'read', bold: true },
            { t: 'text', value: ' ' },
            { t: 'link', value: 'this', href: { kind: 'url', url: 'https://willow.example' } },
          ],
        },
        {
          type: 'button',
          label: [{ t: 'text', value: 'Book a time' }],
          href: { kind: 'field', name: 'booking_link' },
        },
      ],
    },
  })
  // Links in the preview must lead nowhere. Had either click opened its target in the frame, the
  // button's words would be gone.
  const preview = page.frameLocator('[title="Email preview"]')
  await preview.getByText('Book a time').click()
  await preview.getByRole('link', { name: 'this' }).click()
  expect(await preview.getByText('Book a time').isVisible()).toBe(true)
})

test('words typed without "Done" survive another block, a lock, a kill and a colleague’s save', async () => {
  const { kivo, page, templates } = await withEmail()
  await openTemplates(page)
  await button(page, 'Directions and parking').click()
  await page.getByRole('group', { name: /^Text, 3 of 4/ }).click()
  await page.keyboard.type(' Ring twice.')
  // Goes straight to another block without “Done”, which must keep the words typed in the one
  // before.
  await page.getByRole('group', { name: /^Text, 4 of 4/ }).click()
  await page.keyboard.type(' Mind the umbrella stand.')
  await page.getByText('Ring twice.').first().waitFor()

  await run(page, 'session.lockNow()')
  await unlock(page)
  await openTemplates(page)
  await button(page, 'Directions and parking').click()
  await button(page, 'Keep editing').click()
  await page.getByRole('group', { name: /^Text, 4 of 4/ }).click()
  await page.keyboard.type(' Then left.')
  const draft = () => run(page, "emailDrafts.load('directions')").then((stored) => JSON.stringify(stored))
  // The pattern also fixes the order: the words from before the lock in both blocks, then those
  // added after it.
  await expect.poll(draft, soon).toMatch(/Ring twice.*umbrella stand\. Then left\./)
  // The draft is stored on this computer, but its words must not be readable in any file there.
  expect(filesWith('umbrella', kivo.userData())).toEqual([])

  await kivo.killApplication()
  const template = templates.find(({ id }) => id === 'directions')
  // A colleague saves version 2 while Kivo is not running, so the draft now rests on an older
  // version than the service has.
  Object.assign(template ?? {}, { version: 2, subject: 'Our new office', updated_at: new Date().toISOString() })
  await kivo.startAgain()
  const again = await kivo.screen()
  await unlock(again)
  await openTemplates(again)
  await button(again, 'Directions and parking').click()
  await again.getByText('yours would replace it').waitFor()
  await button(again, 'Keep editing').click()
  await again.getByText('Then left.').first().waitFor()
  // Another save comes after the editor has opened version 2. Saving must not overwrite it, so the
  // version is still 3 after the press.
  Object.assign(template ?? {}, { version: 3 })
  await button(again, 'Save template').click()
  await button(again, 'Reload').click()
  expect(template?.version).toBe(3)

  // After “Reload” the draft rests on version 3, so this save is accepted as version 4. It keeps
  // the colleague's subject, because the draft had changed only the text.
  await button(again, 'Keep editing').click()
  await button(again, 'Save template').click()
  await again.getByText('Template saved.').waitFor()
  expect(template).toMatchObject({ version: 4, subject: 'Our new office' })
  expect(JSON.stringify(template?.spec)).toContain('Then left.')
  // Once saved, the draft has to go, or it would be offered again the next time.
  await expect.poll(() => run(again, "emailDrafts.load('directions')"), soon).toBeNull()

  // An archived template can't take the save, so the words go into a new template, which starts at
  // version 1 and is not archived.
  Object.assign(template ?? {}, { version: 5, archived: true })
  await again.getByLabel('Subject', { exact: true }).fill('How to find us')
  await button(again, 'Save template').click()
  await button(again, 'Reload').click()
  await button(again, 'Save yours as a new template').click()
  await again.getByText('Template saved.').waitFor()
  expect(templates.at(-1)).toMatchObject({ version: 1, subject: 'How to find us', archived: false })
})
