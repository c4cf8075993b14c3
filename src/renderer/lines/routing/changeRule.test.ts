/*
 * Checks that turning the receptionist on through changeRule saves callbacks_enabled as true,
 * unless a stored value says otherwise. Each case puts a stored config behind a played bridge and
 * looks at what reaches aiPanel.save.
 */
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { AiAssistantConfig } from '#shared/practice/receptionist.ts'

import { changeRule } from './changeRule.ts'

// Globals stubbed through vi would otherwise outlast their case.
afterEach(() => vi.unstubAllGlobals())

test.each<{ why: string; stored: AiAssistantConfig | null; takesCallbacks: boolean }>([
  { why: 'a first receptionist knows nothing yet', stored: null, takesCallbacks: true },
  { why: 'only its greeting was written', stored: { enabled: true, greeting: 'Hi.' }, takesCallbacks: true },
  { why: 'somebody turned it off', stored: { enabled: false, callbacks_enabled: false }, takesCallbacks: false },
])('whom the AI can’t help may ask for a call back, or not: $why', async ({ stored, takesCallbacks }) => {
  const save = vi.fn<typeof window.kivo.aiPanel.save>(async () => null as never)
  playKivo({
    aiPanel: { config: async () => stored, save },
    lineControls: { all: async () => [{ id: 'desk', forwarding_rule: null }] as never },
    lines: { updateForwarding: async () => null as never },
  })
  // The id has to match the one line that the bridge lists, or changeRule throws.
  await changeRule('desk', () => ({ open_mode: 'ai' }), { turnsAiOn: true })
  expect(save).toHaveBeenCalledWith('desk', expect.objectContaining({ callbacks_enabled: takesCallbacks }))
})
