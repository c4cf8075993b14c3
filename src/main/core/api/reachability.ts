import { errorCodeIn } from '#shared/values/read.ts'

/** What a gateway answers while the service behind it is down. The service itself says why, with a code. */
const GATEWAY_FAILURES = [502, 503, 504]

interface Answer {
  status: number
  data: unknown
}

export const isGatewayFailure = ({ status, data }: Answer): boolean =>
  GATEWAY_FAILURES.includes(status) && errorCodeIn(data) === null

/**
 * Watches every request, and calls `isBack` with the first answer after an outage, and with the time of the last answer
 * before (of `performance.now`). On a quiet screen, the signal socket asks when it reconnects.
 */
export function createReachability(isBack: (answeredAt: number) => void) {
  let isAway = false
  let answeredAt = 0

  return async <T extends Answer>(request: Promise<T>): Promise<T> => {
    try {
      const answer = await request
      const wasAway = isAway
      isAway = isGatewayFailure(answer)
      if (wasAway && !isAway) isBack(answeredAt)
      answeredAt = performance.now()
      return answer
    } catch (error) {
      isAway = true
      throw error
    }
  }
}
