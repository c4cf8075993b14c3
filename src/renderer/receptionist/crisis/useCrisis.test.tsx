import { renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { resetPage } from '#renderer/data/kept/resets.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import { crisisSummary, type CrisisConfig } from '#shared/calls/crisis.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { useCrisis, useStoredCrisis } from './useCrisis.ts'

afterEach(() => {
  resetPage()
  vi.unstubAllGlobals()
})

const LINE = { id: 'front', telnyx_number: '+15035550110' }

test.each([
  ['is stored', 'Give 988 and alert you'],
  ['fails, as the next read does', 'unknown'],
])(
  'what other screens tell of the crisis settings follows a save that %s after its screen was left',
  async (how, summary) => {
    let stored: CrisisConfig = {
      mode: 'oncall_then_988',
      oncall: [{ name: 'Ana', number: '+4512345678' }],
      ring_secs: 25,
    }
    let isDown = false
    let answer: (() => void) | undefined
    playKivo({
      lines: {
        getCrisis: async () => {
          if (isDown) throw new Error('DOWN')
          return { config: stored, lifeline_stand_in: false }
        },
        updateCrisis: async (_line, config) => {
          await new Promise<void>((resolve) => (answer = resolve))
          isDown = how !== 'is stored'
          if (isDown) throw new Error('DOWN')
          return (stored = config)
        },
      },
    })
    const page = renderHook(() => useStoredCrisis(LINE.id), { wrapper: KivoThemeProvider })
    const told = () => (page.result.current.data ? crisisSummary(page.result.current.data.config) : 'unknown')
    const editor = renderHook(() => useCrisis(LINE, true), { wrapper: KivoThemeProvider })
    await waitFor(() => expect(editor.result.current.state.opening).toBe(false))
    expect(told()).toBe('Call Ana first, then 988')

    editor.result.current.dispatch({ type: 'change', fields: { oncall: [] } })
    editor.unmount()
    await waitFor(() => expect(answer).toBeDefined())
    answer?.()
    await waitFor(() => expect(told()).toBe(summary))
  },
)
