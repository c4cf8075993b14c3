/*
 * Signs people in on a computer through a portal page and keeps that computer signed in. Starting
 * gives a device code, the portal records an outcome on it, and polling turns that outcome into an
 * answer. An approval also carries the typed password, sealed under the device code. Later a
 * device can register a public key and renew its session with a signature. Codes and renewal keys
 * live in one shared record; people, memberships, practices and sessions come from the world.
 */
import { createCipheriv, createHash, createPublicKey, randomBytes, randomUUID, verify } from 'node:crypto'

import { HOUR_MS } from '#shared/time/day.ts'
import { recordOf, textOf } from '#shared/values/read.ts'

import { portalPage } from './portalPage.ts'
import { ok, refuse, type Answer, type Request, type Routes } from './router.ts'
import { endSessions, fullName, openSession, signedIn, withToken, type Session, type World } from './world.ts'

const CODE_LIFETIME_MS = 2 * HOUR_MS

interface DeviceCode {
  /**
   * Finds the code again on polling and also yields the key that seals the transfer, so it must be
   * the same text in both places.
   */
  deviceCode: string
  userCode: string
  /**
   * The start of the code's lifetime, in milliseconds on the world's clock.
   */
  at: number
  /** What the portal decided; absent while the person is still there. */
  outcome?: { token: string; transfer: Transfer } | { refused: string } | { practicesOf: string }
}

interface Transfer {
  nonce: string
  /**
   * Base64 of the encrypted text followed by its authentication tag; whoever opens it must split
   * off the last 16 bytes.
   */
  ciphertext: string
  /**
   * Belongs to the person's password keys and plays no part in sealing this transfer.
   */
  salt: string
}

interface RenewalKey {
  sub: string
  deviceId: string
  practiceId: string
  /**
   * Base64 of either form that signedBy accepts.
   */
  publicKey: string
  /**
   * With 'password', a renewal needs the person's password besides the signature; null asks for
   * the signature alone.
   */
  protection: string | null
}

interface SignInRecords {
  codes: DeviceCode[]
  renewalKeys: RenewalKey[]
}

const signInRecords = (world: World) => world.feature<SignInRecords>('signIn', () => ({ codes: [], renewalKeys: [] }))

/** The label that prefixes a signed renewal; the application uses the same. */
const RENEWAL_LABEL = 'kivo-session-renew-v1'

export function signInRoutes(world: World): Routes {
  const { records } = world
  const codeOf = (value: unknown) => signInRecords(world).codes.find((one) => one.deviceCode === value)
  const practicesOf = (sub: string) =>
    records.memberships
      .filter((one) => one.sub === sub)
      .flatMap((member) => {
        const practice = records.practices.find((one) => one.id === member.practiceId)
        // A membership whose practice isn't on record is dropped, so callers always get both
        // halves.
        return practice ? [{ member, practice }] : []
      })
  const choice = ({ member, practice }: ReturnType<typeof practicesOf>[number]) => ({
    practice_id: practice.id,
    name: practice.name,
    slug: practice.slug,
    role: member.role,
    products: practice.products,
    baa_status: practice.baaStatus,
  })
  const sessionBody = (session: Session) => ({
    kivo_access_token: session.token,
    expires_in: Math.round((session.expiresAt - world.now()) / 1000),
    practice_id: session.practiceId,
  })

  function poll({ body }: Request): Answer {
    const code = codeOf(recordOf(body).device_code)
    if (!code) return refuse(404, 'DEVICE_CODE_NOT_FOUND')
    // Checked before the outcome, so an approval that is collected too late counts as expired. A
    // code exactly two hours old still works.
    if (code.at + CODE_LIFETIME_MS < world.now()) return ok({ status: 'expired' })
    if (!code.outcome) return ok({ status: 'authorization_pending' })
    if ('refused' in code.outcome) return { status: 400, body: { error: code.outcome.refused } }
    // The person put off the choice, so the caller gets the list of practices instead of a
    // session. The code stays on record and another poll gets the same answer.
    if ('practicesOf' in code.outcome)
      return { status: 409, body: { practices: practicesOf(code.outcome.practicesOf).map(choice) } }
    const { token, transfer } = code.outcome
    const session = records.sessions.find((one) => one.token === token)
    // The code is removed as its token is handed over, so a repeated poll gets
    // DEVICE_CODE_NOT_FOUND.
    signInRecords(world).codes.splice(signInRecords(world).codes.indexOf(code), 1)
    return ok({
      status: 'approved',
      access_token: token,
      expires_at: session?.expiresAt,
      practice_id: session?.practiceId,
      encrypted_derived_key: transfer,
    })
  }

  /** What a person does on the portal's page. */
  function submit(request: Request): Answer {
    // The portal posts a URL-encoded form, so the raw bytes are read here instead of a parsed
    // body.
    const form = new URLSearchParams(request.bytes.toString('utf8'))
    // Uses person, which is declared below; calling show before that line has run would throw.
    // Problems are shown on the page with status 200.
    const show = (problem: string, step: 'sign-in' | 'second-factor' | 'practice' = 'sign-in') => ({
      status: 200,
      body: portalPage({
        step,
        problem,
        fields: form,
        people: records.people,
        practices: person
          ? practicesOf(person.sub).map((one) => ({ id: one.practice.id, name: one.practice.name }))
          : [],
      }),
    })
    // The typed address is trimmed and lowercased, so a stored one must be in lower case to be
    // found.
    const person = records.people.find((one) => one.email === form.get('email')?.trim().toLowerCase())
    // Turning on the second factor without a device code is a flow of its own: it ends here and
    // opens no session.
    if (form.get('flow') === 'mfa_enroll' && !form.has('device_code')) {
      if (form.get('refuse')) return { status: 200, body: portalPage({ step: 'refused' }) }
      if (!person || person.password !== form.get('password')) return show('That email and password don’t match.')
      person.secondFactor = true
      return { status: 200, body: portalPage({ step: 'enrolled' }) }
    }
    const code = codeOf(form.get('device_code'))
    // An unknown code, a decided one and an old one all get the same page, so an outcome can't be
    // replaced once it is set.
    if (!code || code.outcome || code.at + CODE_LIFETIME_MS < world.now())
      return { status: 200, body: portalPage({ step: 'expired' }) }
    // Comes before the password check, so a person can refuse without signing in.
    if (form.get('refuse')) {
      code.outcome = { refused: 'access_denied' }
      return { status: 200, body: portalPage({ step: 'refused' }) }
    }
    if (!person || person.password !== form.get('password')) return show('That email and password don’t match.')
    if (person.secondFactor && form.get('second_factor') !== '123456')
      return show(form.get('second_factor') ? 'That code isn’t right.' : '', 'second-factor')
    const own = practicesOf(person.sub)
    // Someone with one practice gets it without being asked, someone with none gets null, and with
    // several the form has to say which.
    const chosen = own.length > 1 ? form.get('practice') : (own[0]?.practice.id ?? null)
    if (own.length > 1 && !chosen) return show('', 'practice')
    if (chosen === 'later') code.outcome = { practicesOf: person.sub }
    else
      code.outcome = {
        token: openSession(world, person.sub, chosen).token,
        transfer: transferOf(world, code.deviceCode, person.sub, person.password),
      }
    return { status: 200, body: portalPage({ step: 'done' }) }
  }

  function renew({ body }: Request): Answer {
    const { sub, device_id, signed_at, nonce, signature, password } = recordOf(body)
    const refused = (reason: string): Answer => ({ status: 401, body: { error: { code: 'RENEWAL_REFUSED', reason } } })
    // Person and device must both match, so a key can't renew a session for someone else who uses
    // the same device.
    const key = signInRecords(world).renewalKeys.find((one) => one.sub === sub && one.deviceId === device_id)
    const person = records.people.find((one) => one.sub === sub)
    if (!key || !person) return refused('NO_SESSION_KEY')
    if (records.devices.some((one) => one.deviceId === device_id && one.removed)) return refused('DEVICE_REVOKED')
    // Membership is looked up afresh, so a key stops working once the person no longer belongs to
    // its practice.
    if (!practicesOf(person.sub).some((one) => one.practice.id === key.practiceId))
      return refused('MEMBERSHIP_INACTIVE')
    // The signer must join the same values in this order with line breaks; a change to the label
    // or the order makes existing signers fail with BAD_SIGNATURE.
    const message = [RENEWAL_LABEL, sub, device_id, signed_at, nonce].join('\n')
    if (!signedBy(key.publicKey, message, textOf(signature))) return refused('BAD_SIGNATURE')
    if (key.protection === 'password' && password !== person.password) return refused('PASSWORD_INCORRECT')
    // The practice comes from the registered key, not from the request.
    return ok({ session: sessionBody(openSession(world, person.sub, key.practiceId, { amr: ['device_key'] })) })
  }

  return {
    'POST /device/start': () => {
      // Four random bytes give a user code of eight hexadecimal characters.
      const code = { deviceCode: randomUUID(), userCode: randomBytes(4).toString('hex').toUpperCase(), at: world.now() }
      signInRecords(world).codes.push(code)
      return ok({ device_code: code.deviceCode, user_code: code.userCode, interval: 2 })
    },
    'POST /device/poll': poll,
    'GET /portal/': ({ query }) => ({
      status: 200,
      body: portalPage({ step: 'sign-in', fields: query, people: records.people }),
    }),
    'POST /portal/': submit,
    'GET /portal/setup/forgot': () => ({ status: 200, body: portalPage({ step: 'forgot' }) }),

    'GET /session/me': withToken(world, (_request, { session, person }) => {
      // The membership may have ended while the session lives on; the practice is then null and
      // its status 'inactive'.
      const own = practicesOf(person.sub).find((one) => one.practice.id === session.practiceId)
      return ok({
        user: { email: person.email, display_name: fullName(person) },
        practice: own ? { ...choice(own), roles: [own.member.role] } : null,
        baa_status: own?.practice.baaStatus ?? 'inactive',
      })
    }),
    'POST /session/switch-practice': withToken(world, ({ body }, { person }) => {
      const wanted = textOf(recordOf(body).practice_id)
      // Membership is checked before the session is opened, so a refused switch leaves things as
      // they were.
      if (!practicesOf(person.sub).some((one) => one.practice.id === wanted)) return refuse(400, 'INVALID_PRACTICE')
      const session = openSession(world, person.sub, wanted)
      return ok({ access_token: session.token, expires_at: session.expiresAt, session: sessionBody(session) })
    }),
    'POST /session/upgrade': withToken(world, (_request, { session }) =>
      ok({ session: sessionBody(openSession(world, session.sub, session.practiceId)) }),
    ),
    'POST /session/renew-device': renew,

    'POST /devices/session-key': signedIn(world, ({ body }, { person, practiceId, deviceId }) => {
      const { public_key, protection } = recordOf(body)
      const keys = signInRecords(world).renewalKeys
      const key = {
        sub: person.sub,
        practiceId,
        deviceId: deviceId ?? '',
        publicKey: textOf(public_key),
        protection: textOf(protection) || null,
      }
      // A device holds one key at a time: a new one replaces the earlier one, even if another
      // person registered it.
      signInRecords(world).renewalKeys = [...keys.filter((one) => one.deviceId !== deviceId), key]
      return ok({ protection: key.protection })
    }),
    'DELETE /devices/session-key': withToken(world, (_request, { deviceId }) => {
      const keys = signInRecords(world).renewalKeys
      signInRecords(world).renewalKeys = keys.filter((one) => one.deviceId !== deviceId)
      return ok()
    }),
    'POST /devices/me/release': withToken(world, (_request, { session }) => {
      // Ends just the session that made the request; the person's other sessions go on.
      endSessions(world, (one) => one.token === session.token, 'SESSION_SIGNED_OUT')
      return ok()
    }),

    // The identity provider's password check, which has error bodies of its own kind.
    'POST /v1/accounts:signInWithPassword': ({ body }) => {
      const { email, password } = recordOf(body)
      // The address is compared exactly as sent, unlike on the portal.
      const person = records.people.find((one) => one.email === email)
      if (!person || person.password !== password)
        return { status: 400, body: { error: { code: 400, message: 'INVALID_LOGIN_CREDENTIALS' } } }
      // With a second factor the password alone doesn't reveal the person's id; the answer holds a
      // pending credential instead.
      return person.secondFactor ? ok({ mfaPendingCredential: randomUUID() }) : ok({ localId: person.sub })
    },
  }
}

/** The salts of the password keys by person. The portal makes the first one where a person has none yet. */
export const keySalts = (world: World) => world.feature<Record<string, string>>('keySalts', () => ({}))

/** The typed password, sealed for the computer that holds the device code, so that it needn't be typed twice. */
function transferOf(world: World, deviceCode: string, sub: string, password: string): Transfer {
  // The salt is made once for each person and then reused, so keys derived from the same password
  // and salt stay the same from one sign-in to the next.
  const salt = (keySalts(world)[sub] ??= randomBytes(16).toString('base64'))
  // GCM must not meet the same nonce twice under one key, so a new one is drawn for each transfer.
  const nonce = randomBytes(12)
  // Hashing the device code gives the 32 bytes that AES-256 needs, and the computer can derive the
  // same key from the code it holds.
  const cipher = createCipheriv('aes-256-gcm', createHash('sha256').update(deviceCode).digest(), nonce)
  // The order matters: the tag exists only after final has run, and the array is evaluated from
  // left to right.
  const sealed = Buffer.concat([cipher.update(JSON.stringify({ password })), cipher.final(), cipher.getAuthTag()])
  return { nonce: nonce.toString('base64'), ciphertext: sealed.toString('base64'), salt }
}

/** Keys come as DER, or from a secure chip as the bare point. */
export function signedBy(publicKey: string, message: string, signature: string): boolean {
  try {
    const bytes = Buffer.from(publicKey, 'base64')
    const point = Buffer.from('3059301306072a8648ce3d020106082a8648ce3d030107034200', 'hex')
    // A bare point is 65 bytes long and gets the fixed prefix that makes it a DER key; input of
    // another length is taken to be DER already.
    const key = createPublicKey({
      key: bytes.length === 65 ? Buffer.concat([point, bytes]) : bytes,
      format: 'der',
      type: 'spki',
    })
    return verify('sha256', Buffer.from(message), key, Buffer.from(signature, 'base64'))
  } catch {
    // A malformed key makes createPublicKey throw; answering false turns that into an ordinary
    // refusal instead of a failed request.
    return false
  }
}
