/*
 * Keeps a line's call screening settings saved while they are edited. A changed config reaches
 * `save` after a 600 ms delay, is merged with what is stored at that moment, and the server's
 * answer then replaces the config in the shared `useScreening` data. Refusals are reworded before
 * the saver turns them into text.
 */
import { changeNewest } from '#renderer/data/saving/changeNewest.ts'
import { useSaver } from '#renderer/data/saving/useSaver.ts'
import { useScreening } from '#renderer/lines/useScreening.ts'
import type { ScreeningConfig, ScreeningState } from '#shared/calls/callScreening.ts'
import { parseApiError } from '#shared/values/apiErrorText.ts'
import { UNTIL_READ, useToast } from '#ui/useToast.ts'

import { mergeScreening } from './screeningRules.ts'

const SAVE_DELAY_MS = 600

/**
 * A 403 wins over any code. An INVALID_SCREENING refusal that brings its own message passes
 * through unchanged, as does everything else.
 */
function inWords(error: unknown): unknown {
  const refusal = parseApiError(error)
  if (refusal?.status === 403) return new Error('Only owners and admins can change call screening.')
  if (refusal?.code === 'INVALID_SCREENING' && !refusal.message)
    return new Error('Each category needs a name and who it is.')
  return error
}

/** The settings while they are edited; each change saves itself. */
export function useScreeningEditor(lineId: string, state: ScreeningState) {
  const toast = useToast()
  const stored = useScreening(lineId)

  async function save(config: ScreeningConfig, _version: unknown, before: ScreeningConfig) {
    const { callScreening } = window.kivo
    // `before` lets the merge tell this edit apart from changes stored meanwhile. With nothing
    // stored, the edited config goes out whole.
    const sent = await changeNewest(
      () => callScreening.get(lineId),
      (newest) => (newest ? mergeScreening(before, config, newest.config) : config),
    )
    const answer = await callScreening.save(lineId, sent).catch((error: unknown) => {
      throw inWords(error)
    })
    stored.set((current) => current && { ...current, config: answer })
  }

  const saver = useSaver({
    name: null,
    key: `lines:${lineId}:screening`,
    saved: state.config,
    delayMs: SAVE_DELAY_MS,
    save,
    failure: 'Couldn’t save. Check your connection, then try again.',
    codes: { TOO_MANY_CATEGORIES: 'You can add up to 10 of your own categories.' },
    // Drops the unsaved edit and reads the stored settings again, so that the next visit starts
    // from what really applies.
    onLeftUnsaved({ text }) {
      toast.error(`Call screening: ${text}`, UNTIL_READ)
      saver.discard()
      void stored.reload()
    },
  })
  return saver
}
