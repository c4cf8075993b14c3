import { onReset } from '#renderer/data/kept/resets.ts'
import { changeNewest } from '#renderer/data/saving/changeNewest.ts'
import { useSaver } from '#renderer/data/saving/useSaver.ts'
import { useScreening } from '#renderer/lines/useScreening.ts'
import type { ScreeningConfig, ScreeningState } from '#shared/calls/callScreening.ts'
import { parseApiError } from '#shared/values/apiErrorText.ts'
import { mergeChange } from '#shared/values/mergeChange.ts'
import { UNTIL_READ, useToast } from '#ui/useToast.ts'

import { idsFound, idsGiven, withStoredIds } from './screeningRules.ts'

const SAVE_DELAY_MS = 600

// A newer edit may wait while the service stores a category, and still has the category's local id.
const storedIds = new Map<string, string>()
onReset(() => storedIds.clear())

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
    const sent = await changeNewest(
      () => callScreening.get(lineId),
      (newest) => {
        // A new category may be stored already, if the answer to an earlier save was lost.
        for (const [local, id] of idsFound(config, before, newest?.config)) storedIds.set(local, id)
        const [old, mine] = [withStoredIds(before, storedIds), withStoredIds(config, storedIds)]
        return newest ? mergeChange(old, mine, newest.config) : mine
      },
    )
    const answer = await callScreening.save(lineId, sent).catch((error: unknown) => {
      throw inWords(error)
    })
    for (const [local, id] of idsGiven(sent, answer)) storedIds.set(local, id)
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
    onLeftUnsaved({ text }) {
      toast.error(`Call screening: ${text}`, UNTIL_READ)
      saver.discard()
      void stored.reload()
    },
  })
  return saver
}
