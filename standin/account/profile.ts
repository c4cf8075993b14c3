/*
 * Keeps a person's photo, mobile number and pending texted code in one record per person, and
 * serves the /me routes that read and change them. A photo arrives in two steps: initiate checks
 * its type and size and grants an upload, then finalize puts the uploaded object's URL on the
 * profile. A mobile number also takes two: send-code parks the number beside a code, and verify
 * moves it to the profile. The device routes work on the world's shared device list, where removal
 * is a flag rather than a deletion.
 */
import { randomInt } from 'node:crypto'

import { photoProblem } from '#shared/account/account.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import { recordOf, textOf, textOr } from '#shared/values/read.ts'
import { holdsLinks, keyRecords } from '#standin/keyRecords.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import { dataUrlOf, grantUpload } from '#standin/storage.ts'
import { endSessions, signedIn, withToken, type Device, type World } from '#standin/world.ts'

import { recordActivity } from './activity.ts'

const CODE_LIFETIME_MS = 10 * MINUTE_MS

interface Profile {
  avatarUrl: string | null
  mobile: string | null
  /**
   * The number being proven waits here, so `mobile` keeps the last verified one until verify
   * succeeds. There is one slot: asking for another code replaces the earlier one.
   */
  textedCode: { phone: string; code: string; at: number } | null
}

/**
 * Keyed by `sub` alone, so a person has the same profile in each practice. The routes write
 * straight to the returned object and rely on getting the same one back for the same key.
 */
export const profileOf = (world: World, sub: string) =>
  world.feature<Profile>(`profile:${sub}`, () => ({ avatarUrl: null, mobile: null, textedCode: null }))

/** Removes one of the caller's devices. Any other than the calling one is told so at its next request. */
export function signOutDevice(world: World, device: Device, callingDeviceId: string | null): void {
  const { deviceId, sub, practiceId } = device
  device.removed = true
  recordActivity(world, practiceId, { kind: 'device_revoked', actor: sub, target: sub, deviceId })
  // The calling device is flagged and logged like the others, but its sessions are not ended here.
  if (deviceId === callingDeviceId) return
  const details = { reason: 'device_revoked', practice_id: practiceId }
  endSessions(world, (session) => session.deviceId === deviceId, 'SESSION_REVOKED', details)
}

/** A person's own name, photo, mobile number and devices. */
export function profileRoutes(world: World): Routes {
  const devicesOf = (sub: string, practiceId: string) =>
    world.records.devices.filter((one) => one.sub === sub && one.practiceId === practiceId && !one.removed)

  function deviceRow({ deviceId, name, platform, os, lastSeenAt }: Device, callingDeviceId: string | null) {
    // With several waiting requests for a device, the last in the list is the one shown.
    const pending = keyRecords(world).requests.findLast((one) => one.device_id === deviceId && one.status === 'waiting')
    // A waiting request outranks links in `status`: a device with both reads as waiting, while
    // `holds_links` stays true.
    const linked = holdsLinks(world, deviceId)
    return {
      device_id: deviceId,
      device_name: name,
      platform,
      ...(os && { os }),
      current: deviceId === callingDeviceId,
      status: pending ? 'waiting' : linked ? 'approved' : 'active',
      usable: true,
      holds_links: linked,
      superseded_at: null,
      last_seen_at: lastSeenAt,
      ...(pending && { pending_request: { request_id: pending.request_id, created_at: pending.created_at } }),
    }
  }

  return {
    'PATCH /me': withToken(world, ({ body }, { person }) => {
      const given = recordOf(body)
      person.firstName = textOr(given.first_name, person.firstName)
      person.lastName = textOr(given.last_name, person.lastName)
      return ok()
    }),

    'POST /me/avatar/initiate': withToken(world, ({ body }) => {
      const { content_type: type, size_bytes: size } = recordOf(body)
      // A missing size becomes NaN here, so photoProblem has to cope with that as well as with
      // real numbers.
      const problem = photoProblem(textOf(type), Number(size))
      if (problem) return refuse(400, 'INVALID_PHOTO', {}, problem)
      // The grant's id goes out as `gcs_path`, and finalize finds the upload by that same value.
      const { id, ...grant } = grantUpload(world, textOf(type), Number(size))
      return ok({ ...grant, gcs_path: id })
    }),
    'POST /me/avatar/finalize': withToken(world, ({ body }, { person }) => {
      const url = dataUrlOf(world, textOf(recordOf(body).gcs_path))
      if (!url) return refuse(400, 'UPLOAD_MISSING', {}, 'The photo hasn’t arrived.')
      profileOf(world, person.sub).avatarUrl = url
      return ok({ url })
    }),
    'DELETE /me/avatar': withToken(world, (_request, { person }) => {
      profileOf(world, person.sub).avatarUrl = null
      return ok()
    }),

    'GET /me/mobile': withToken(world, (_request, { person }) => {
      const { mobile, textedCode } = profileOf(world, person.sub)
      // A pending number is shown only while no number is verified, and then with `verified`
      // false.
      return ok({ phone_e164: mobile ?? textedCode?.phone ?? null, verified: mobile !== null, can_text_codes: true })
    }),
    'POST /me/mobile/send-code': withToken(world, ({ body }, { person }) => {
      const phone = textOf(recordOf(body).phone)
      if (!/^\+1\d{10}$/.test(phone)) return refuse(400, 'INVALID_PHONE', {}, 'Use a US mobile number.')
      // The upper bound of randomInt is exclusive, so codes run from 100000 to 999999 and have six
      // digits without padding.
      profileOf(world, person.sub).textedCode = { phone, code: String(randomInt(100_000, 1_000_000)), at: world.now() }
      return ok()
    }),
    'POST /me/mobile/verify': withToken(world, ({ body }, { person }) => {
      const profile = profileOf(world, person.sub)
      const sent = profile.textedCode
      // The code is compared as text, so a JSON number doesn't match. A code sent at 0 ms is still
      // accepted at 600,000 ms and refused from 600,001 ms.
      if (!sent || sent.code !== recordOf(body).code || sent.at + CODE_LIFETIME_MS < world.now())
        return refuse(400, 'INVALID_CODE', {}, 'That code isn’t right, or it has expired.')
      // Clearing the code in the same step means it can't be used twice.
      Object.assign(profile, { mobile: sent.phone, textedCode: null })
      return ok({ phone_e164: sent.phone })
    }),

    'GET /me/devices': signedIn(world, (_request, { person, practiceId, deviceId }) =>
      ok({ devices: devicesOf(person.sub, practiceId).map((device) => deviceRow(device, deviceId)) }),
    ),
    'POST /me/devices/sign-out-others': signedIn(world, (_request, { person, practiceId, deviceId }) => {
      const others = devicesOf(person.sub, practiceId).filter((one) => one.deviceId !== deviceId)
      for (const device of others) signOutDevice(world, device, deviceId)
      return ok({ signed_out: others.length })
    }),
  }
}
