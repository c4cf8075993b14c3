import { recordOf, textsIn } from '#shared/values/read.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import { signedIn, type World } from '#standin/world.ts'

const CHANNEL_FLAGS = ['no_texts', 'no_email', 'secure_only'] as const

type Settings = Partial<Record<(typeof CHANNEL_FLAGS)[number] | 'fees_off', boolean>>

/** What the service enforces for one number or address; it can't read the contact itself. */
export function clientSettings(world: World, practiceId: string, target: string): Settings {
  const all = world.feature<Record<string, Settings>>('clientSettings', () => ({}))
  return (all[`${practiceId} ${target}`] ??= {})
}

export function clientSettingRoutes(world: World): Routes {
  const store = (read: (body: Record<string, unknown>) => Settings) =>
    signedIn(world, (request, { practiceId }) => {
      const body = recordOf(request.body)
      const targets = textsIn([body.phone, body.email])
      if (targets.length === 0) return refuse(400, 'INVALID_BODY')
      for (const target of targets) Object.assign(clientSettings(world, practiceId, target), read(body))
      return ok()
    })

  return {
    'PUT /contacts/channel-prefs': store((body) =>
      Object.fromEntries(CHANNEL_FLAGS.filter((flag) => flag in body).map((flag) => [flag, body[flag] === true])),
    ),
    'PUT /payments/fee-exemptions': store(() => ({ fees_off: true })),
    'DELETE /payments/fee-exemptions': store(() => ({ fees_off: false })),
  }
}
