/*
 * Fills a signed-in computer with traces of two clients and later checks that none of them are
 * left on it. `withClients` returns only after both numbers can be found in the user data, so a
 * later empty result means that they were removed and not that they had never arrived.
 */
import { expect, vi } from 'vitest'

import { addEnvelope } from '#standin/envelopes.ts'
import { textFromClient } from '#standin/messages.ts'

import { atTheDesk } from './atTheDesk.ts'
import { filesWith } from './filesWith.ts'
import type { Kivo } from './signIn.ts'
import { soon } from './steps.ts'

export const FRONT = 'willow-front'
export const MAYA = '5035550142'
export const NOAH = '5035550177'

/** A computer that has stored what clients texted, and whom they called. */
export async function withClients() {
  const { service, kivo, page } = await atTheDesk()
  textFromClient(service.world, FRONT, { from: `+1${MAYA}`, body: 'Can we meet on Friday?' })
  addEnvelope(service.world, FRONT, {
    type: 'call_log',
    meta: { direction: 'inbound', outcome: 'missed', from_number: `+1${NOAH}` },
  })
  for (const number of [MAYA, NOAH])
    await vi.waitFor(() => expect(filesWith(number, kivo.userData())).not.toEqual([]), soon)
  return { service, kivo, page }
}

export async function expectNothingOfThePractice(kivo: Kivo) {
  for (const number of [MAYA, NOAH]) expect(filesWith(number, kivo.userData())).toEqual([])
  // Names that may stay: the first pattern is a prefix with anything after it, the second must
  // match to its end.
  const kept = /^(kivo_line_device_private_key::|kivo_string_encryption_key$)/
  expect((await kivo.desk.secretNames()).filter((name) => !kept.test(name))).toEqual([])
}
