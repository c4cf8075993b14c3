/*
 * Renders the chat section over a faked bridge and checks what the name field shows after two
 * kinds of failed save. After the first failure the typed name stays, and after a refusal the
 * field goes back to the stored value.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { SectionProps } from '#renderer/frame/shell/feature.ts'
import type { ChatWidgetConfig } from '#shared/messages/webChat.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { WebsiteChatSection } from './WebsiteChatSection.tsx'

const shell = { admin: true, practiceName: 'Willow', onNavigate() {}, onOpenSection() {} } as unknown as SectionProps

test('over a record of empty fields, a name that may not have arrived stays, and a refused one gives way', async () => {
  const empty = { bot_name: null, bot_role: null, greeting: null, faq_chips: null, allowed_domains: null }
  const stored = { enabled: true, ...empty } as unknown as ChatWidgetConfig
  // The two rejections are used up in this order, one for each blur below.
  const updateConfig = vi
    .fn<(changes: ChatWidgetConfig) => Promise<ChatWidgetConfig>>()
    .mockRejectedValueOnce(new Error('NOT_SENT'))
    .mockRejectedValueOnce(new Error('Not that name.'))
  playKivo({
    chatbot: { getConfig: async () => stored, updateConfig, getSessions: async () => [], getContacts: async () => [] },
    aiPanel: { knowledge: async () => ({ data: {}, from_settings: null }) },
  })
  render(
    <KivoThemeProvider>
      <WebsiteChatSection {...shell} />
    </KivoThemeProvider>,
  )
  const name = await screen.findByRole<HTMLInputElement>('textbox', { name: 'Name' })
  fireEvent.change(name, { target: { value: 'Willa' } })
  fireEvent.blur(name)
  await screen.findByText(/^Nothing was sent/)
  expect(name.value).toBe('Willa')

  // The text hasn't changed since the last blur, yet the same change must be sent again, because
  // the first attempt failed.
  fireEvent.blur(name)
  await screen.findByText('Not that name.')
  expect(updateConfig.mock.calls).toEqual([[{ bot_name: 'Willa' }], [{ bot_name: 'Willa' }]])
  // The stored name is null, so giving way means an empty field.
  await waitFor(() => expect(name.value).toBe(''))
})
