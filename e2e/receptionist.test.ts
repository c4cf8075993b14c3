/*
 * Works the app's screens for the AI receptionist and the website chat, and compares what they say
 * with what the service has stored. Each test gets its own service and page from atTheDesk, and
 * sets the scene by changing the records in `world` directly. Where a failed save matters,
 * router.fail refuses a chosen request, and router.seen tells afterwards which requests were made.
 * The records are read only after the page has shown a text that follows from the save, because a
 * press returns before its requests are done.
 */
import sharp from 'sharp'
import { describe, expect, test } from 'vitest'

import { CLIENTS } from '#standin/demo/demoPractice.ts'
import { lineRecords, setFields } from '#standin/lines.ts'
import { practiceDetailsOf } from '#standin/practice/practiceDetails.ts'
import { chatWidgetOf } from '#standin/receptionist/chatWidget.ts'
import { knowledgeOf } from '#standin/receptionist/practiceKnowledge.ts'
import { playVisitor } from '#standin/receptionist/webChats.ts'
import { refusing } from '#standin/router.ts'
import { storedBytes } from '#standin/storage.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { outsidePhones } from './support/liveCalls.ts'
import { confirm } from './support/settled.ts'
import { button, go, soon } from './support/steps.ts'

describe('the chat on the practice’s website', () => {
  test('goes live only once its instructions are stored, and takes a photo of any size', async () => {
    const { service, page } = await atTheDesk()
    const { world, router } = service
    const sees = (text: string | RegExp) => page.getByText(text).first().waitFor(soon)
    practiceDetailsOf(world, 'willow').business.website = 'https://www.Willow.example/'
    // Instructions that are already there are why the app asks to "Replace" them further on.
    knowledgeOf(world, 'willow').system_prompt = 'Written by a colleague.'

    router.fail('PATCH /practice/ai-knowledge', refusing(503, 'DOWN'), 2)
    await go(page, '/settings?tab=websites')
    await button(page, 'Set up chat').click(soon)
    await confirm(page, 'Replace')
    await sees(/The chat stays off until its instructions are saved\./)
    // Accepts false as well as a value that was never set; what counts is that the chat did not go
    // on without its instructions.
    expect(chatWidgetOf(world, 'willow').enabled).not.toBe(true)

    // The refusals are used up by now, so the same two presses go through.
    await button(page, 'Set up chat').click(soon)
    await confirm(page, 'Replace')
    await sees(/On for willow\.example/)
    expect(knowledgeOf(world, 'willow').system_prompt).toContain('988')
    expect(chatWidgetOf(world, 'willow')).toMatchObject({
      enabled: true,
      teaser_text: 'Looking for support? We can help.',
    })

    // Noise hardly compresses. A plain white picture of this size would make a tiny PNG, while
    // 1600 × 1000 pixels with 3 bytes each come to 4.8 million bytes before compression, which
    // leaves the file well above the 2 MiB checked below.
    const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const
    const photo = sharp({ create: { width: 1600, height: 1000, channels: 3, background: 'white', noise } })
    const buffer = await photo.png().toBuffer()
    expect(buffer.length).toBeGreaterThan(2 * 1024 * 1024)
    // The wait starts before the click and is awaited after it, or the event could pass unnoticed.
    const chooser = page.waitForEvent('filechooser')
    await button(page, 'Upload your own photo').click()
    await (await chooser).setFiles({ name: 'us.png', mimeType: 'image/png', buffer })
    await page.getByRole('radio', { name: 'Your photo' }).waitFor(soon)
    const id = chatWidgetOf(world, 'willow').custom_avatar_url?.split('/').at(-1) ?? ''
    // The picture is read back from the service's storage: from 1600 × 1000 it has become a square
    // of 512 × 512, and from PNG it has become WebP.
    expect(await sharp(storedBytes(world, id) ?? '').metadata()).toMatchObject({
      format: 'webp',
      width: 512,
      height: 512,
    })
  })
})

describe('the AI receptionist of a line', () => {
  // `later` is a key that no step here touches. It must come through the save, which shows that
  // the app changes the record and does not build a new one from the fields on screen.
  test('a greeting changed just before "Done" keeps the rest of the record, and with nobody on call 988 is all', async () => {
    const crisis_config = { mode: 'oncall_then_988', oncall: [{ name: 'Ines', number: '+15035550188' }], ring_secs: 30 }
    const ai_assistant_config = {
      voice: 'adam',
      greeting: 'Hi.',
      crisis_keywords: ['want to die'],
      later: { kept: true },
    }
    const { service, page } = await atTheDesk()
    const line = lineRecords(service.world).find(({ id }) => id === 'willow-front')
    if (line) setFields(line, { ai_assistant_config, crisis_config })
    // A function, because a save may put a new object in place of `fields`; each check then reads
    // the present one.
    const stored = () => line?.fields
    const sees = (text: string | RegExp) => page.getByText(text).first().waitFor(soon)

    await go(page, '/lines/willow-front/ai')
    await button(page, 'Change: How it sounds').click(soon)
    await page.getByRole('textbox', { name: 'First thing it says' }).fill('Good day.', soon)
    // Follows the typing at once, so "Done" itself has to see to it that the last change is saved.
    await button(page, 'Done').click(soon)
    await sees('Adam voice · “Good day.”')
    // Compares the whole record: besides the new greeting, only `enabled` may have been added.
    expect(stored()?.ai_assistant_config).toEqual({ ...ai_assistant_config, enabled: true, greeting: 'Good day.' })

    await sees('Call Ines first, then 988')
    await button(page, 'Change: Crisis calls').click(soon)
    await button(page, 'On call: Ines').click(soon)
    await button(page, 'Remove Ines').click(soon)
    await sees('Nobody is on call now. A caller in crisis gets 988, and you get an alert.')
    // With the last person gone the mode changes from oncall_then_988 to 988_only, while ring_secs
    // stays at 30. This is read before "Done", so the removal is saved by itself.
    expect(stored()?.crisis_config).toEqual({ mode: '988_only', oncall: [], ring_secs: 30 })
    await button(page, 'Done').click(soon)
    await sees('Give 988 and alert you')
  })
})

describe('when the AI receptionist answers', () => {
  test('one that was turned off reads "Off", and is on before the rule sends calls to it', async () => {
    const { service, page } = await atTheDesk(undefined, ({ world }) => {
      const line = lineRecords(world).find(({ id }) => id === 'willow-front')
      const ai_assistant_config = { enabled: false, greeting: 'Hi.', crisis_keywords: ['want to die'] }
      if (line) setFields(line, { ai_assistant_config, forwarding_rule: { hours: 'practice', closed_mode: 'ai' } })
    })
    const { router, world } = service
    // Without `exact`, "Off" would also match a longer name that contains it.
    const choice = (name: string) => page.getByRole('radio', { name, exact: true })
    const fields = () => lineRecords(world).find(({ id }) => id === 'willow-front')?.fields
    await go(page, '/lines/willow-front/ai')
    await page.getByText(/It’s turned off, so the calls meant for it go to voicemail/).waitFor(soon)
    // The rule still says closed_mode "ai", but a receptionist that is turned off outweighs it.
    expect(await choice('Off').isChecked()).toBe(true)

    // Refuses only the rule. The request that turns the receptionist on goes to another path and
    // succeeds.
    router.fail('PATCH /lines/:id/forwarding', refusing(422, 'INVALID', {}, 'Not now, please.'))
    await page.getByText('All the time', { exact: true }).click(soon)
    await page.getByText('Couldn’t save: Not now, please.').waitFor(soon)
    await page.getByText(/^Outside your practice hours|^Starts once your practice hours are saved/).waitFor(soon)
    // The half that was saved shows: the receptionist is on now, and the old rule, closed_mode
    // "ai", holds again.
    expect(await choice('When you’re closed').isChecked()).toBe(true)

    await page.getByText('All the time', { exact: true }).click(soon)
    await page.getByText('Answers every call to Front desk, day and night.').waitFor(soon)
    const caller = await (await outsidePhones(service))(CLIENTS.maya.phone)
    await caller.call()
    await caller.shows('The AI receptionist took the call')
    const writes = router.seen.filter(({ method }) => method === 'PATCH').map(({ path }) => path)
    // Refused requests are listed too. The first press turned the receptionist on and failed at
    // the rule; the second found it on and sent the rule alone. The other order would have sent
    // calls to a receptionist that was still off.
    expect(writes).toEqual([
      '/lines/willow-front/ai-assistant',
      ...Array<string>(2).fill('/lines/willow-front/forwarding'),
    ])
    expect(fields()).toMatchObject({
      ai_assistant_config: { enabled: true, greeting: 'Hi.', crisis_keywords: ['want to die'] },
      forwarding_rule: { open_mode: 'ai', closed_mode: 'ai' },
    })
  })
})

describe('the page of website chats', () => {
  test('shows what a visitor leaves without a click, and draws a hostile message as text', async () => {
    const { service, page } = await atTheDesk()
    await go(page, '/website-chat')
    await page.getByText('No conversations yet').waitFor(soon)
    const visitor = playVisitor(service.world, 'willow')
    // The markup must appear as letters, and the 9,900 closing brackets try how the end of a link
    // is found in a very long text.
    visitor.ask(`<img src=x onerror=alert(1)> https://a.example/${')'.repeat(9900)}`, 'We **do**.')
    visitor.leaveDetails({ name: 'Lena Okoro', phone: '+15035550133', message: 'Evenings, please.' })

    await button(page, /^Lena Okoro/).click(soon)
    const log = page.getByRole('log', { name: 'Website chat with Lena Okoro' })
    await log.getByText(/<img src=x onerror/).waitFor(soon)
    // Exactly one link, and none of the brackets belongs to it.
    expect(await log.getByRole('link').allInnerTexts()).toEqual(['https://a.example/'])

    await page.getByRole('tab', { name: 'Contacts' }).click()
    await page.getByText('Evenings, please.').waitFor(soon)
    // Comes while the tab is open, and has to appear without a reload or a click.
    visitor.leaveDetails({ name: 'Lena Okoro', message: 'Mornings work too.' })
    await page.getByText('Mornings work too.').waitFor(soon)
    // count() does not wait, so it is asked only once both entries are on screen.
    expect(await page.getByText('visitor.invalid').count()).toBe(0)
  })
})
