/*
 * Reads a practice's security facts: who uses two-step sign-in, what happened lately, and how long
 * data is kept. The service's JSON isn't trusted to have the right shape, so the two row parsers
 * rebuild each row field by field. They return a list of one or none, which lets flatMap drop the
 * rows without an id.
 */
import { bodyOrThrow } from '#main/core/api/bodyOrThrow.ts'
import { dataOf, type ApiRequest } from '#main/core/signedInRequest.ts'
import type { ActivityItem, ActivityPage, TwoStepMember } from '#shared/account/account.ts'
import { idOf, isRecordObject, listOf, numberOrNull, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

function memberFrom(value: unknown): TwoStepMember[] {
  const row = recordOf(value)
  const id = idOf(row.user_id)
  if (!id) return []
  const fullName = `${textOf(row.first_name)} ${textOf(row.last_name)}`.trim()
  const { enrolled, method } = recordOf(row.two_step)
  return [
    {
      user_id: id,
      name: textOf(row.display_name) || textOf(row.name) || fullName || textOf(row.email) || 'A team member',
      avatar_url: textOrNull(row.avatar_url),
      you: row.you === true,
      two_step: { enrolled: enrolled === true, method: textOrNull(method) },
    },
  ]
}

function activityItemFrom(value: unknown): ActivityItem[] {
  const row = recordOf(value)
  const id = idOf(row.id)
  if (!id) return []
  const actor = recordOf(row.actor)
  const target = recordOf(row.target)
  const { device } = row
  return [
    {
      id,
      kind: textOf(row.kind),
      actor: { user_id: idOf(actor.user_id), name: textOrNull(actor.name) },
      target: {
        user_id: idOf(target.user_id),
        name: textOrNull(target.name),
        email: textOrNull(target.email),
        role: textOrNull(target.role),
      },
      device: isRecordObject(device) ? { name: textOrNull(device.name), kind: textOrNull(device.kind) } : null,
      removed_count: numberOrNull(row.removed_count) ?? 0,
      created_at: textOrNull(row.created_at),
    },
  ]
}

export function createPracticeSecurity({ request }: { request: ApiRequest }) {
  async function twoStep(): Promise<TwoStepMember[]> {
    const body = bodyOrThrow('two_step_list_failed', await request('/practice/security/two-step'))
    return listOf(recordOf(body).members).flatMap(memberFrom)
  }

  async function activity(before: string | null): Promise<ActivityPage> {
    // A cursor that isn't a date is left out, and the request then asks for the newest page.
    // Encoding matters, since a plus sign in a time zone would otherwise be read as a space.
    const query = before && !Number.isNaN(Date.parse(before)) ? `?before=${encodeURIComponent(before)}` : ''
    const body = recordOf(bodyOrThrow('activity_failed', await request(`/practice/activity${query}`)))
    // Passing next_before back in as before fetches the following page.
    return { items: listOf(body.items).flatMap(activityItemFrom), next_before: textOrNull(body.next_before) }
  }

  async function retentionDays(): Promise<number | null> {
    const days = Number(recordOf(dataOf(await request('/data/retention-policy'))).server_retention_days)
    // A missing value gives NaN and a null gives 0, so both end as null, as does a negative
    // number; the text 30 gives 30.
    return Number.isFinite(days) && days > 0 ? days : null
  }

  return { twoStep, activity, retentionDays }
}
