import { generateKeyPairSync, randomUUID } from 'node:crypto'

import { spacedCode } from '#shared/account/devices.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { recordOf, textOf } from '#shared/values/read.ts'
import { recordActivity, type Change } from '#standin/account/activity.ts'
import { profileOf } from '#standin/account/profile.ts'
import { openSession, timestamp, type World } from '#standin/world.ts'

import type { Demo, DemoService } from './demo.ts'
import { DAY, DEMO, minutesAgo } from './demoPractice.ts'

const { owner, colleague, practiceId } = DEMO

const HISTORY: [minutesAgo: number, change: Change][] = [
  [95, { kind: 'practice.updated', actor: owner }],
  [DAY + 40, { kind: 'device_link_approved', actor: owner, target: colleague }],
  [3 * DAY + 205, { kind: 'practice.logo_updated', actor: owner }],
  [9 * DAY + 130, { kind: 'mfa.reset_with_recovery_code', actor: colleague }],
  [24 * DAY + 317, { kind: 'invite.sent', actor: owner, invitee: { email: 'sam@example.com', role: 'member' } }],
]

function addPhone(world: World, sub: string, name = 'iPhone', lastSeenAt = timestamp(world)) {
  const deviceId = randomUUID()
  const { x = '' } = generateKeyPairSync('x25519').publicKey.export({ format: 'jwk' })
  const publicKey = Buffer.from(x, 'base64url').toString('base64')
  const phone = { appId: 'kivo', platform: 'ios', name, os: 'iOS 19', keyId: deviceId, removed: false }
  world.records.devices.push({ ...phone, deviceId, sub, practiceId, publicKey, lastSeenAt })
  return { deviceId, publicKey }
}

/** Registers a phone and asks for its approval. Resolves with the code that the phone shows. */
async function askFromNewPhone(world: World, sub: string): Promise<string> {
  const { deviceId, publicKey } = addPhone(world, sub)
  const response = await fetch(`${world.origin()}/link-requests`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${openSession(world, sub, practiceId).token}`, 'X-Kivo-Device-Id': deviceId },
    body: JSON.stringify({ app_id: 'kivo', scope_type: 'line', device_id: deviceId, device_public_key_b64: publicKey }),
  })
  return textOf(recordOf(await response.json()).verification_code)
}

export function accountDemo({ world }: DemoService): Demo {
  const people = [
    { value: owner, label: 'Dana Reyes' },
    { value: colleague, label: 'Sam Okafor' },
  ]
  return {
    title: 'Account and devices',
    seed: () => {
      profileOf(world, owner).mobile = '+15035550129'
      // With keys, it would have to approve each new computer, and nobody can do that on it.
      addPhone(world, owner, 'Dana’s iPhone', minutesAgo(world, 50))
      for (const [minutes, change] of HISTORY)
        recordActivity(world, practiceId, { ...change, at: minutesAgo(world, minutes) })
    },
    actions: () => [
      {
        label: 'Sign in on a new phone',
        fields: [{ name: 'sub', label: 'Who', value: people }],
        run: async ({ sub = owner }) =>
          `The phone shows ${spacedCode(await askFromNewPhone(world, sub))}. Approve it in Settings › Security.`,
      },
      {
        label: 'Read the texted code',
        fields: [{ name: 'sub', label: 'Whose mobile', value: people }],
        run: ({ sub = owner }) => {
          const sent = profileOf(world, sub).textedCode
          if (!sent) return 'No code was texted. Ask for one in Settings › Profile.'
          return `${formatPhone(sent.phone)} received the code ${sent.code}.`
        },
      },
    ],
  }
}
