// The logins with which a computer registers at the telephony switch.
import { createHmac, hkdfSync, randomBytes, randomUUID } from 'node:crypto'

import sodium from 'sodium-native'

import { isTollFreeE164 } from '#shared/clients/phone.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { recordOf, textOf } from '#shared/values/read.ts'
import { linkOf, mayHoldKeys } from '#standin/keyRecords.ts'
import { lineRecords, ofLine, type Line } from '#standin/lines.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import type { Device, World } from '#standin/world.ts'

/**
 * Used both as the HKDF info and as the first line of the transcript. The computer has to use the
 * same text, or its proof won't match.
 */
const RING_LOGIN_LABEL = 'kivo-ring-login-v1'

export interface CallLogin {
  lineId: string
  sub: string
  /** Null for the line's shared login. */
  deviceId: string | null
  /**
   * Decides how `whoLogsIn` matches the login: by token alone, or by username and password.
   */
  identity: boolean
  emergency: boolean
  /**
   * Not unique. Issuing again for the same line, device and purpose builds the same name, and the
   * secret tells the logins apart.
   */
  sipUsername: string
  /** The number that its calls go out from. */
  number: string
  /** The token of an identity, or the password of a shared login. */
  secret: string
  expiresAt: number
}

const logins = (world: World) => world.feature<CallLogin[]>('callLogins', () => [])

/** For the switch. Null means that the login is refused. */
export function whoLogsIn(world: World, { login, passwd, login_token }: Record<string, unknown>): CallLogin | null {
  const found = logins(world).find((one) =>
    one.identity ? one.secret === login_token : one.sipUsername === login && one.secret === passwd,
  )
  // Checked at each login, so a computer removed after its login was issued is refused before the
  // day is over. A shared login has no device to match.
  const removed = world.records.devices.some((one) => one.deviceId === found?.deviceId && one.removed)
  return found && !removed && found.expiresAt > world.now() ? found : null
}

function issue(world: World, line: Line, sub: string, deviceId: string | null, emergency: boolean): CallLogin {
  const isLocal = (one: Line) => one.practiceId === line.practiceId && !isTollFreeE164(one.number)
  // An emergency call from a toll-free line goes out from the first number in the practice that
  // isn't toll-free, or from its own if there is none. `lineId` stays that of the line asked for,
  // so the call is still logged there.
  const from = emergency && !isLocal(line) ? (lineRecords(world).find(isLocal) ?? line) : line
  const login = {
    lineId: line.id,
    sub,
    deviceId,
    identity: deviceId !== null,
    emergency,
    sipUsername: [line.id, deviceId ?? 'line', ...(emergency ? ['emergency'] : [])].join('_'),
    number: from.number,
    secret: randomUUID(),
    expiresAt: world.now() + DAY_MS,
  }
  const all = logins(world)
  // Changed in place, so that the next `logins` call sees it. Expired logins go, but earlier valid
  // ones stay, so a new login doesn't cut off a computer that still uses the last.
  all.splice(0, all.length, ...all.filter((one) => one.expiresAt > world.now()), login)
  return login
}

const identityOf = ({ sipUsername, secret }: CallLogin) => ({
  sip_username: sipUsername,
  login_token: secret,
  expires_in: DAY_MS / 1000,
})

/** A member's computer may ring unless it still waits for approval or was taken off the line. */
function mayRing(world: World, device: Device, line: Line): boolean {
  const link = linkOf(world, device.deviceId, { scope_type: 'line', scope_id: line.id })
  // A link decides by its `revoked` flag alone. `mayHoldKeys` is asked just where there is no
  // link.
  return !device.removed && line.members.includes(device.sub) && (link ? !link.revoked : mayHoldKeys(world, device))
}

interface Challenge {
  device: Device
  publicKey: Buffer
  privateKey: Buffer
}

/**
 * Reaches the same shared secret as the computer does from the other halves of the two key pairs:
 * the device's private key and this challenge's public key.
 */
function expectedProof(id: string, { device, publicKey, privateKey }: Challenge): string {
  const deviceKey = Buffer.from(device.publicKey, 'base64')
  const shared = Buffer.alloc(32)
  sodium.crypto_scalarmult(shared, privateKey, deviceKey)
  const key = hkdfSync('sha256', shared, Buffer.concat([publicKey, deviceKey]), RING_LOGIN_LABEL, 32)
  // Binds the proof to this challenge, person and computer, so a proof made for one challenge
  // doesn't fit the next.
  const transcript = [RING_LOGIN_LABEL, id, device.sub, device.deviceId].join('\n')
  return createHmac('sha256', Buffer.from(key)).update(transcript).digest('base64url')
}

export function callIdentityRoutes(world: World): Routes {
  const challenges = new Map<string, Challenge>()
  const deviceOf = (deviceId: unknown, sub: unknown) =>
    world.records.devices.find((one) => one.deviceId === deviceId && one.sub === sub)

  return {
    'POST /lines/:id/call-identity': ofLine(world, (line, { query }, { person, deviceId }) => {
      const device = deviceOf(deviceId, person.sub)
      if (!device || !mayRing(world, device, line)) return refuse(403, 'DEVICE_NOT_LINKED')
      const login = issue(world, line, person.sub, device.deviceId, query.get('purpose') === 'emergency')
      return ok({ ...identityOf(login), telnyx_number: login.number })
    }),

    'GET /lines/:id/sip-credentials': ofLine(world, (line, { query }, { person }) => {
      if (!line.members.includes(person.sub)) return refuse(403, 'NOT_A_LINE_MEMBER', {}, 'You aren’t on this line.')
      const login = issue(world, line, person.sub, null, query.get('purpose') === 'emergency')
      return ok({
        data: {
          credential_id: `credential_${line.id}`,
          sip_username: login.sipUsername,
          sip_password: login.secret,
          telnyx_number: login.number,
          auth_type: 'credential',
        },
      })
    }),

    'POST /devices/ring-login/challenge': ({ body }) => {
      const { device_id, sub } = recordOf(body)
      const device = deviceOf(device_id, sub)
      if (!device) return refuse(403, 'RING_LOGIN_REFUSED')
      const [id, privateKey, publicKey] = [randomUUID(), randomBytes(32), Buffer.alloc(32)]
      sodium.crypto_scalarmult_base(publicKey, privateKey)
      challenges.set(id, { device, publicKey, privateKey })
      return ok({ challenge_id: id, server_public_key: publicKey.toString('base64url') })
    },

    'POST /devices/ring-login': ({ body }) => {
      const { challenge_id, device_id, sub, line_id, proof } = recordOf(body)
      const id = textOf(challenge_id)
      const challenge = challenges.get(id)
      // Taken out before the checks, so a challenge serves one attempt, whether it succeeds or
      // fails.
      challenges.delete(id)
      // The device is compared by reference: the ids sent now have to lead to the very record that
      // got the challenge.
      if (!challenge || challenge.device !== deviceOf(device_id, sub) || proof !== expectedProof(id, challenge))
        return refuse(403, 'RING_LOGIN_REFUSED')
      const { device } = challenge
      // Comes after the proof, so only a computer that proved its key gets this answer. `mayRing`
      // would refuse it too, but with the general code.
      if (device.removed) return refuse(403, 'DEVICE_REVOKED')
      const line = lineRecords(world).find((one) => one.id === line_id && one.practiceId === device.practiceId)
      if (!line || !mayRing(world, device, line)) return refuse(403, 'RING_LOGIN_REFUSED')
      return ok(identityOf(issue(world, line, device.sub, device.deviceId, false)))
    },
  }
}
