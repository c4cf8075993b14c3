import { act, renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { resetPage } from '#renderer/data/kept/resets.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import { useScreening } from '#renderer/lines/useScreening.ts'
import { defaultScreeningConfig, type ScreeningConfig } from '#shared/calls/callScreening.ts'

import { newCategory, withAction } from './screeningRules.ts'
import { useScreeningEditor } from './useScreeningEditor.ts'

// The page's kept data and the replaced globals would otherwise carry over into the next test.
afterEach(() => {
  resetPage()
  vi.unstubAllGlobals()
})

const own = ({ categories }: ScreeningConfig) => categories.filter(({ builtin }) => !builtin)
const state = { config: defaultScreeningConfig(), greeting: { practice_name: '', text: '' }, modes: true }

/**
 * `save` decides what gets stored, and `answer` runs after that. If `answer` throws, the service
 * has kept the settings although the editor sees a failure. Until the first read arrives, the
 * editor works from `state`.
 */
function editing(save: typeof window.kivo.callScreening.save, answer = () => {}) {
  let config = state.config
  const keep: typeof save = async (...sent) => {
    config = await save(...sent)
    answer()
    return config
  }
  playKivo({ callScreening: { get: async () => ({ ...state, config }), save: keep } })
  return renderHook(() => {
    const stored = useScreening('front').data
    return { stored, editor: useScreeningEditor('front', stored ?? state) }
  }).result
}

test('a category that changes while it is being stored keeps the id that the service gave it', async () => {
  // Collects the resolvers, so that the test decides when each save is answered.
  const answers: (() => void)[] = []
  const save = vi.fn<typeof window.kivo.callScreening.save>(async (_line, config) => {
    await new Promise<void>((resolve) => answers.push(resolve))
    const categories = config.categories.map((one) => ({ ...one, id: one.id.replace('local_', 'stored-') }))
    return { ...config, categories }
  })
  const result = editing(save)
  await waitFor(() => expect(result.current.stored).toBeDefined())
  // The time 0 makes the id `local_0`, which the service turns into `stored-0`.
  const lab = newCategory('Lab', 'Results', 'ring', 0)
  const added = { ...state.config, categories: [...state.config.categories, lab] }
  act(() => result.current.editor.change(added))
  act(() => void result.current.editor.flush())
  // Made from `added`, so this edit still carries the local id while the first save is under way.
  act(() => result.current.editor.change(withAction(added, lab.id, 'voicemail')))
  act(() => void result.current.editor.flush())
  // Two flushes but one call: the second save waits for the first answer.
  await waitFor(() => expect(save).toHaveBeenCalledOnce())

  await act(async () => answers[0]?.())
  await waitFor(() => expect(save).toHaveBeenCalledTimes(2))
  // The second save has to send the new id together with the later action. Sent as `local_0`, the
  // category would look new again.
  expect(own(save.mock.calls[1]?.[1] ?? state.config)).toEqual([{ ...lab, id: 'stored-0', action: 'voicemail' }])
  await act(async () => answers[1]?.())
  expect(own(result.current.editor.value)).toEqual([{ ...lab, id: 'stored-0', action: 'voicemail' }])
})

test('a category whose save was never answered isn’t stored twice', async () => {
  let isLost = true
  const save = vi.fn<typeof window.kivo.callScreening.save>(async (_line, config) => ({
    ...config,
    categories: config.categories.map((one) => ({ ...one, id: one.id.replace('local_', 'stored-') })),
  }))
  const result = editing(save, () => {
    // Thrown once the settings are stored, so `get` already returns the category with its new id.
    if (isLost) throw new Error('kivo_api_error|call_screening_save_failed|0|UNKNOWN|')
  })
  await waitFor(() => expect(result.current.stored).toBeDefined())
  const lab = newCategory('Lab', 'Results', 'ring', 0)
  act(() => result.current.editor.change({ ...state.config, categories: [...state.config.categories, lab] }))
  await act(result.current.editor.flush)
  expect(result.current.editor.failure?.kind).toBe('unknown')
  isLost = false
  // The category is now in the editor as `local_0` and in the service as `stored-0`. One entry at
  // the end shows that they were matched by their words.
  await act(result.current.editor.flush)
  expect(own(result.current.editor.value)).toEqual([{ ...lab, id: 'stored-0' }])
})

test('a change that is refused stays on screen, with the reason in words', async () => {
  const result = editing(async () =>
    Promise.reject(new Error('kivo_api_error|call_screening_save_failed|403|FORBIDDEN|')),
  )
  act(() => result.current.editor.change({ ...state.config, enabled: true }))
  await act(() => result.current.editor.flush())
  // The value must keep the refused change, so that the reason appears beside what was tried.
  const { value, failure } = result.current.editor
  expect([value.enabled, failure?.text]).toEqual([true, 'Only owners and admins can change call screening.'])
})
