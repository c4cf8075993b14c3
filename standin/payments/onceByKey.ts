import { textOf } from '#shared/values/read.ts'
import { stableStringify } from '#shared/values/stableStringify.ts'
import { refuse, type Answer, type Request } from '#standin/router.ts'
import type { Caller, World } from '#standin/world.ts'

interface Done {
  key: string
  sub: string
  /** The path and body that came with the key. */
  asked: string
  requestId: string | null
}

const doneWrites = (world: World) => world.feature<Done[]>('paymentWrites', () => [])

/** Carries a write out once for each idempotency key. A repeat only learns what the first one did. */
export async function onceByKey(
  world: World,
  { path, method, body, headers }: Request,
  { person }: Caller,
  work: () => Answer & { requestId?: string },
): Promise<Answer> {
  const key = textOf(headers['x-idempotency-key'])
  if (!key) return refuse(400, 'IDEMPOTENCY_KEY_REQUIRED')
  const asked = stableStringify([method, path, body])
  const earlier = doneWrites(world).find((one) => one.key === key && one.sub === person.sub)
  if (earlier && earlier.asked !== asked) return refuse(422, 'IDEMPOTENCY_KEY_REUSED')
  if (earlier) return refuse(409, 'ALREADY_DONE', { result_ids: { payment_request_id: earlier.requestId } })
  const { requestId = null, ...answer } = work()
  if (answer.status < 300) doneWrites(world).push({ key, sub: person.sub, asked, requestId })
  return answer
}
