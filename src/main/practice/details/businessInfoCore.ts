import { asApiError } from '#main/core/api/bodyOrThrow.ts'
import type { AskDeps } from '#main/core/api/createAsk.ts'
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
    await requireSession()
    const call = { method: 'PATCH', body: checkedSettings(info), repeatable: true }
    const answer = await request('/practice/business-info', call)
    if (answer.outcome !== 'done') throw asApiError('business_info_save_failed', answer)
    const given = recordOf(info)
    if (!('display_name' in given)) return
    const name = textOrNull(given.display_name)
    if (name) place.setName(name)
    void place.refresh()
  }

  return { getBusinessInfo, saveBusinessInfo }
}
