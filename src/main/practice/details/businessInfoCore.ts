import { asApiError } from '#main/core/api/bodyOrThrow.ts'
import type { AskDeps } from '#main/core/api/createAsk.ts'
import { holds } from '#main/core/api/holds.ts'
import type { practicePlace } from '#main/core/session/practicePlace.ts'
import { checkedSettings } from '#main/lines/checkedSettings.ts'
import { recordOf, textOrNull } from '#shared/values/read.ts'

export interface BusinessInfoDeps extends AskDeps {
  place: Pick<typeof practicePlace, 'setName' | 'refresh'>
}

/** The practice's business details, which registrations and letters use. */
export function createBusinessInfo({ request, requireSession, place }: BusinessInfoDeps) {
  /** A refused read is returned as it is; its callers look for the error in the body. */
  async function getBusinessInfo(): Promise<unknown> {
    await requireSession()
    return (await request('/practice/business-info')).data ?? {}
  }

  async function saveBusinessInfo(info: unknown): Promise<void> {
    const path = '/practice/business-info'
    await requireSession()
    const answer = await request(path, { method: 'PATCH', body: checkedSettings(info) })
    const given = recordOf(info)
    if (answer.outcome !== 'done') {
      const shown = answer.outcome === 'unknown' ? await request(path) : answer
      if (shown.outcome !== 'done' || !holds(shown.data, given)) throw asApiError('business_info_save_failed', answer)
    }
    if (!('display_name' in given)) return
    const name = textOrNull(given.display_name)
    if (name) place.setName(name)
    void place.refresh()
  }

  return { getBusinessInfo, saveBusinessInfo }
}
