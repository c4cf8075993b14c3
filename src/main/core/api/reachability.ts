import { errorCodeIn } from '#shared/values/read.ts'

const ASK_EVERY_MS = 4000

/** What a gateway answers while the service behind it is down. The service itself says why, with a code. */
const GATEWAY_FAILURES = [502, 503, 504]

interface Answer {
  status: number
  data: unknown
}

export const isGatewayFailure = ({ status, data }: Answer): boolean =>
  GATEWAY_FAILURES.includes(status) && errorCodeIn(data) === null

interface ReachabilityDeps {
  /** A request that costs the service next to nothing. */
  ask: () => Promise<Answer>
  /** Called when the service answers again, with the time of its last answer before (of `performance.now`). */
  isBack: (answeredAt: number) => void
}

/**
 * Notices when the service stops answering, and when it answers again. In between it is asked every few seconds: on a quiet
 * screen nothing else would ask, and the computer would go on with a client's old number.
 */
export function createReachability({ ask, isBack }: ReachabilityDeps) {
  /** Runs while the service is away. */
  let asking: NodeJS.Timeout | undefined
  let answeredAt = 0

  function note(isAnswering: boolean): void {
    if (isAnswering !== Boolean(asking)) return
    clearInterval(asking)
    asking = undefined
    if (isAnswering) return isBack(answeredAt)
    // An outage hits many computers at the same moment; they shouldn't all ask at the same moment, too.
    const pause = ASK_EVERY_MS * (0.75 + Math.random() / 2)
    asking = setInterval(() => void watch(ask()).catch(() => {}), pause).unref()
  }

  async function watch<T extends Answer>(request: Promise<T>): Promise<T> {
    try {
      const answer = await request
      note(!isGatewayFailure(answer))
      answeredAt = performance.now()
      return answer
    } catch (error) {
      note(false)
      throw error
    }
  }

  return { watch }
}
