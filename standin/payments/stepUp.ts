/*
 * Holds back a sensitive call until the person has confirmed who they are, either with a signature
 * from the device's registered key or by signing in afresh. For the first way the device registers
 * a key, asks for a challenge, signs the returned text and sends the call with the proof in a
 * header. For the second it repeats the call with the same idempotency key under a new session
 * token. Keys, challenges and held-back calls share one record on the world.
 */
import { createHash, randomBytes } from 'node:crypto'

import { MINUTE_MS } from '#shared/time/day.ts'
import { recordOf, textOf } from '#shared/values/read.ts'
import { stableStringify } from '#shared/values/stableStringify.ts'
import { ok, refuse, type Answer, type Request, type Routes } from '#standin/router.ts'
import { signedBy } from '#standin/signIn.ts'
import { signedIn, withToken, type Caller, type World } from '#standin/world.ts'

// Written apart from the application's own code, so that a change of format there fails here.
const STEP_UP_LABEL = 'kivo-step-up-v1'

interface ProofKey {
  deviceId: string
  sub: string
  publicKey: string
}

interface Challenge {
  id: string
  deviceId: string
  payload: string
  bodyHash: string
  requestKey: string
  expiresAt: number
}

interface StepUp {
  keys: ProofKey[]
  challenges: Challenge[]
  /** Calls that were held back: the same one with another token comes after a fresh sign-in. */
  heldBack: { requestKey: string; token: string }[]
}

const stepUpOf = (world: World) => world.feature<StepUp>('stepUp', () => ({ keys: [], challenges: [], heldBack: [] }))

/**
 * A call without a body is hashed as an empty object. The result is lower-case hex, and the hash
 * sent for a challenge must match it exactly.
 */
const hashOf = (body: unknown) =>
  createHash('sha256')
    .update(stableStringify(body ?? {}))
    .digest('hex')

function isProven(world: World, { headers, body }: Request): boolean {
  // The header reads version.id.signature. Base64url has no dots, so the split is clear.
  const [version, id, signature = ''] = textOf(headers['x-kivo-proof']).split('.')
  const { keys, challenges } = stepUpOf(world)
  // A miss has to be kept from splice, since splice(-1, 1) would remove the last challenge in the
  // list.
  const at = challenges.findIndex((one) => one.id === id)
  // A challenge serves once.
  const [challenge] = at < 0 ? [] : challenges.splice(at, 1)
  const key = keys.find(({ deviceId }) => deviceId === challenge?.deviceId)
  return (
    version === 'v1' &&
    challenge !== undefined &&
    key !== undefined &&
    challenge.expiresAt > world.now() &&
    challenge.bodyHash === hashOf(body) &&
    challenge.requestKey === headers['x-idempotency-key'] &&
    signedBy(key.publicKey, challenge.payload, Buffer.from(signature, 'base64url').toString('base64'))
  )
}

/** Null once the person has confirmed who they are; else the refusal that asks them to. */
export function holdBack(
  world: World,
  request: Request,
  { session, deviceId }: Caller,
  action: string,
  amountCents: number,
): Answer | null {
  const { keys, heldBack } = stepUpOf(world)
  // This uses up the challenge even when the proof fails, so another try needs a new one.
  if (isProven(world, request)) return null
  const requestKey = textOf(request.headers['x-idempotency-key'])
  // A call held back under token A is refused again under A, but goes through under token B if it
  // keeps its idempotency key.
  if (heldBack.some((one) => one.requestKey === requestKey && one.token !== session.token)) return null
  heldBack.push({ requestKey, token: session.token })
  const methods = [...(keys.some((key) => key.deviceId === deviceId) ? ['device_proof'] : []), 'fresh_sign_in']
  return refuse(403, 'STEP_UP_REQUIRED', { action, methods, bound_amount_cents: amountCents })
}

export function stepUpRoutes(world: World): Routes {
  return {
    'POST /devices/proof-key': signedIn(world, ({ body }, { person, deviceId }) => {
      const stepUp = stepUpOf(world)
      const key = { deviceId: deviceId ?? '', sub: person.sub, publicKey: textOf(recordOf(body).public_key) }
      // One key per device: registering again replaces the old one.
      stepUp.keys = [...stepUp.keys.filter((one) => one.deviceId !== deviceId), key]
      return ok()
    }),
    'DELETE /devices/proof-key': withToken(world, (_request, { deviceId }) => {
      const stepUp = stepUpOf(world)
      stepUp.keys = stepUp.keys.filter((one) => one.deviceId !== deviceId)
      return ok()
    }),
    'POST /auth/proof/challenge': signedIn(world, ({ body }, { person, deviceId }) => {
      const { method, route, path_params, request_id, body_sha256, amount_cents } = recordOf(body)
      if (!deviceId || !stepUpOf(world).keys.some((key) => key.deviceId === deviceId))
        return refuse(409, 'NO_PROOF_KEY')
      const id = randomBytes(32).toString('base64url')
      const expiresAt = world.now() + 2 * MINUTE_MS
      // Sorted by name, so the order in which the parameters were sent doesn't alter the text: b=2
      // and a=1 become a=1&b=2.
      const params = Object.entries(recordOf(path_params)).toSorted(([one], [other]) => (one < other ? -1 : 1))
      // The device signs this exact text, so the order of the lines matters. A missing amount
      // leaves its line empty, and the expiry is in whole seconds, while isProven compares the
      // milliseconds.
      const payload = [
        STEP_UP_LABEL,
        id,
        person.sub,
        deviceId,
        method,
        route,
        params.map(([name, value]) => `${name}=${String(value)}`).join('&'),
        request_id,
        body_sha256,
        amount_cents ?? '',
        Math.floor(expiresAt / 1000),
      ].join('\n')
      const [bodyHash, requestKey] = [textOf(body_sha256), textOf(request_id)]
      stepUpOf(world).challenges.push({ id, deviceId, payload, bodyHash, requestKey, expiresAt })
      return ok({ challenge_id: id, expires_at: new Date(expiresAt).toISOString(), sign_payload: payload })
    }),
  }
}
