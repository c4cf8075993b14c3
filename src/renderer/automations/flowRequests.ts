import { sameSession } from '#renderer/data/kept/resets.ts'
import { createInTurn } from '#shared/values/inTurn.ts'

export const LIST_KEY = ['automations', 'list'] as const

const inTurn = createInTurn()

/**
 * Runs the requests about one automation one after another. A save carries whether the automation is on, so one that
 * overtook the switch would turn it on again.
 */
export function inFlow<Result>(flowId: string, request: () => Promise<Result>): Promise<Result> {
  const isCurrent = sameSession()
  return inTurn(flowId, async () => {
    if (!isCurrent()) throw new Error('SESSION_ENDED')
    return request()
  })
}
