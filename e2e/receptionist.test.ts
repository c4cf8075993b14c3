import sharp from 'sharp'
import { describe, expect, test } from 'vitest'

import { practiceDetailsOf } from '#standin/practice/practiceDetails.ts'
import { chatWidgetOf } from '#standin/receptionist/chatWidget.ts'
import { knowledgeOf } from '#standin/receptionist/practiceKnowledge.ts'
import { refuse } from '#standin/router.ts'
import { storedBytes } from '#standin/storage.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { button, go, soon } from './support/steps.ts'

describe('the chat on the practice’s website', () => {
  test('goes live only once its instructions are stored, and takes a photo of any size', async () => {
    const { service, page } = await atTheDesk()
    const { world, router } = service
    const sees = (text: string | RegExp) => page.getByText(text).first().waitFor(soon)
    practiceDetailsOf(world, 'willow').business.website = 'https://www.Willow.example/'
    knowledgeOf(world, 'willow').system_prompt = 'Written by a colleague.'

    router.fail('PATCH /practice/ai-knowledge', { kind: 'answer', answer: refuse(503, 'DOWN') })
    await go(page, '/settings?tab=websites')
    await button(page, 'Set up chat').click(soon)
    await button(page, 'Replace').click(soon)
    await sees(/The chat stays off until its instructions are saved\./)
    expect(chatWidgetOf(world, 'willow')).toMatchObject({
      enabled: false,
      teaser_text: 'Looking for support? We can help.',
    })

    await button(page, 'Set up chat').click(soon)
    await button(page, 'Replace').click(soon)
    await sees(/On for willow\.example/)
    expect(knowledgeOf(world, 'willow').system_prompt).toContain('988')
    expect(chatWidgetOf(world, 'willow').enabled).toBe(true)

    const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const
    const photo = sharp({ create: { width: 1600, height: 1000, channels: 3, background: 'white', noise } })
    const buffer = await photo.png().toBuffer()
    expect(buffer.length).toBeGreaterThan(2 * 1024 * 1024)
    const chooser = page.waitForEvent('filechooser')
    await button(page, 'Upload your own photo').click()
    await (await chooser).setFiles({ name: 'us.png', mimeType: 'image/png', buffer })
    await page.getByRole('radio', { name: 'Your photo' }).waitFor(soon)
    const id = chatWidgetOf(world, 'willow').custom_avatar_url?.split('/').at(-1) ?? ''
    expect(await sharp(storedBytes(world, id) ?? '').metadata()).toMatchObject({
      format: 'webp',
      width: 512,
      height: 512,
    })
  })
})
