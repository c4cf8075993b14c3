/*
 * Runs `useWebsiteChat` against a played bridge, to check that the chat is turned on only after
 * its instructions are stored, and only in the practice where that began.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import { App } from 'antd'
import { expect, test, vi } from 'vitest'

import { resetPage } from '#renderer/data/kept/resets.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import type { ChatWidgetConfig } from '#shared/messages/webChat.ts'
import type { PracticeKnowledge } from '#shared/practice/receptionist.ts'

import { AGENT_TYPE_PRESETS } from './chatPresets.ts'
import { useWebsiteChat } from './useWebsiteChat.ts'

test('the switch turns on a half-started chat only after storing its instructions', async () => {
  const { defaults, instructions } = AGENT_TYPE_PRESETS.therapy
  // Has the therapy texts, while the knowledge below is empty: a start whose instructions are
  // missing.
  const stored: ChatWidgetConfig = { ...defaults, created_at: '2026-01-01', enabled: false }
  const updateConfig = vi.fn<(changes: ChatWidgetConfig) => Promise<ChatWidgetConfig>>(async (changes) => changes)
  // Refuses the first save only, so the second attempt can succeed.
  const saveKnowledge = vi
    .fn<(patch: PracticeKnowledge) => Promise<PracticeKnowledge>>(async (patch) => patch)
    .mockRejectedValueOnce(new Error('ADMIN_REQUIRED: Only an admin can change this.'))
  playKivo({
    chatbot: { getConfig: async () => stored, updateConfig },
    aiPanel: { knowledge: async () => ({ data: {}, from_settings: null }), saveKnowledge },
  })
  const { result } = renderHook(() => useWebsiteChat(), { wrapper: App })
  await waitFor(() => expect(result.current.config).toBeDefined())
  const turnOn = () => act(async () => void (await result.current.turnOn.attempt()))

  await turnOn()
  // The code before the colon isn't shown to the user.
  expect(result.current.turnOn.error).toBe(
    'Only an admin can change this. The chat stays off until its instructions are saved.',
  )
  expect(updateConfig).not.toHaveBeenCalled()
  await turnOn()
  expect(saveKnowledge).toHaveBeenLastCalledWith({ system_prompt: instructions })
  // Compares the calls of both attempts together: one save, with the switch alone and none of the
  // preset's texts.
  expect(updateConfig.mock.calls).toEqual([[{ enabled: true }]])
  expect(result.current.config?.enabled).toBe(true)
})

test('a start that is overtaken by a practice switch turns nothing on in the next practice', async () => {
  const updateConfig = vi.fn<(changes: ChatWidgetConfig) => Promise<ChatWidgetConfig>>(async (changes) => changes)
  const saveKnowledge = async (patch: PracticeKnowledge) => {
    // The reset happens while the instructions are being saved, between the two steps of the
    // start.
    resetPage()
    return patch
  }
  playKivo({
    chatbot: { getConfig: async () => ({}), updateConfig },
    aiPanel: { knowledge: async () => ({ data: {}, from_settings: null }), saveKnowledge },
  })
  const { result } = renderHook(() => useWebsiteChat(), { wrapper: App })
  await waitFor(() => expect(result.current.config).toEqual({}))
  await act(async () => void (await result.current.start.attempt('therapy')))
  // The empty config isn't enabled, so the start has nothing to turn off first. The only save it
  // could send is the last one, which turns the chat on.
  expect(updateConfig).not.toHaveBeenCalled()
})
