/*
 * Works out a practice's to-do list from the records of other features each time it is asked for,
 * so a to-do goes away once its cause is gone. Link requests and line to-dos can reach any
 * signed-in member, while porting and team to-dos are added for admins only. The remaining routes,
 * all for admins, change the records behind the list: they remind members, renew or withdraw
 * invites and remove devices.
 */
import type { PendingLinkRequest } from '#shared/account/deviceLinks.ts'
import { deviceKind } from '#shared/account/devices.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { recordOf } from '#shared/values/read.ts'

import { revokeComputer } from './account/account.ts'
import { devicesOf, keyRecords } from './keyRecords.ts'
import { invitesOf } from './lineMembers.ts'
import { isAdmin, lineAnswer, lineRecords } from './lines.ts'
import { portOutsOf } from './porting/portOuts.ts'
import { transfersOf } from './porting/transfers.ts'
import { ok, refuse, type Answer, type Handler, type Request, type Routes } from './router.ts'
import { fullName, signedIn, timestamp, type Caller, type Device, type World } from './world.ts'

const action = (kind: string, target: string | null, label: string) => ({ kind, target, label })

/** When each member was last reminded of two-step sign-in. Only members listed here get the to-do. */
export const twoStepReminders = (world: World) =>
  world.feature<Record<string, string | null>>('twoStepReminders', () => ({}))

/**
 * The frame says only that something changed, so a client has to fetch the list again to see what.
 */
export const todosChanged = (world: World, practiceId: string) =>
  world.signal({ type: 'practice_todos_changed' }, { practiceId })

/**
 * The wording depends on who asks for the list: the requester reads "Approve your new …" as a
 * personal to-do, and others read the requester's name in one for the practice.
 */
function linkRequestTodo(request: PendingLinkRequest, { person }: Caller) {
  const { request_id, requester_sub, requester_name, device_id, device_name, platform } = request
  const own = requester_sub === person.sub
  const kind = deviceKind(platform)
  return {
    id: `link_request:${request_id}`,
    kind: 'link_request',
    audience: own ? 'personal' : 'practice',
    title: own ? `Approve your new ${kind}` : `${requester_name} is waiting on a new ${kind}`,
    detail: `${device_name ?? 'It'} asked to use Kivo. It gets no keys until you compare its code.`,
    action: action('approve_link_request', request_id, 'Review'),
    created_at: request.created_at,
    data: { own_device: own, request_id, requester_sub, requester_name, device_id, device_kind: kind },
  }
}

/**
 * Admins get the to-dos of all the practice's lines, others only those of lines they are members
 * of. A line can give two, with 911 first.
 */
function lineTodos(world: World, caller: Caller) {
  const lines = lineRecords(world).filter(
    ({ practiceId, members }) =>
      practiceId === caller.practiceId && (isAdmin(world, caller) || members.includes(caller.person.sub)),
  )
  return lines.flatMap((line) => {
    const { emergency_status, closure } = recordOf(lineAnswer(world, line))
    // Only a closure without an end becomes a to-do; one with `until` set is left out. When
    // nothing is due, the expression yields a falsy value, which the filter below drops.
    const closed = closure &&
      !recordOf(closure).until && {
        id: `line_closed:${line.id}`,
        kind: 'line_closed',
        title: `${line.displayName} is still closed`,
        detail: 'Its calls don’t ring until someone opens it.',
        action: action('reopen_line', line.id, 'Open line'),
      }
    // Anything but `active` counts, a missing status included.
    const no911 = emergency_status !== 'active' && {
      id: `e911:${line.id}`,
      kind: 'e911_not_active',
      severity: 'urgent',
      title: `911 isn’t set up on ${line.displayName}`,
      detail: 'Responders wouldn’t get your address.',
      action: action('fix_e911', line.id, 'Fix 911'),
    }
    return [no911, closed].filter(Boolean)
  })
}

/**
 * Only links that aren't revoked count. With links to the practice and to lines a and b,
 * `line_ids` is a and b, and `scopes` is just `practice`.
 */
function deviceRow(world: World, { deviceId, name, platform, lastSeenAt }: Device) {
  const links = keyRecords(world).links.filter((one) => one.deviceId === deviceId && !one.revoked)
  return {
    device_id: deviceId,
    device_name: name,
    platform,
    linked: links.length > 0,
    line_ids: links.filter(({ scope_type }) => scope_type === 'line').map(({ scope_id }) => scope_id),
    scopes: ['practice', 'inbox'].filter((scope) => links.some(({ scope_type }) => scope_type === scope)),
    last_seen_at: lastSeenAt,
  }
}

function teamTodos(world: World, { practiceId }: Caller) {
  // Expiry is judged by the clock alone, and the status stays OPEN. That is why `changeInvite`
  // still finds such an invite, and why a new `expires_at` takes it off the list.
  const expired = invitesOf(world).filter(
    (one) => one.practiceId === practiceId && one.status === 'OPEN' && Date.parse(one.expires_at) < world.now(),
  )
  // The test is for the key, not its value: a member listed with null has never been reminded and
  // still gets the to-do, labelled "Send a reminder". Once a time is stored, the label becomes
  // "Reminder sent".
  const withoutTwoStep = world.records.people.filter(
    ({ sub, secondFactor }) =>
      !secondFactor &&
      sub in twoStepReminders(world) &&
      world.records.memberships.some((one) => one.sub === sub && one.practiceId === practiceId),
  )
  return [
    ...expired.map(({ invite_id, intended_email }) => ({
      id: `invite:${invite_id}`,
      kind: 'invite_expired',
      title: `The invite to ${intended_email} expired`,
      detail: 'They haven’t joined yet.',
      action: action('resend_invite', invite_id, 'Send again'),
      secondary: action('revoke_invite', invite_id, 'Withdraw'),
    })),
    ...withoutTwoStep.map((member) => ({
      id: `two_step:${member.sub}`,
      kind: 'two_step_off',
      severity: 'info',
      title: `${fullName(member)} hasn’t turned on two-step sign-in`,
      detail: 'A password alone protects their account.',
      action: action(
        'send_two_step_reminder',
        member.sub,
        twoStepReminders(world)[member.sub] ? 'Reminder sent' : 'Send a reminder',
      ),
      data: { reminded_at: twoStepReminders(world)[member.sub] },
    })),
  ]
}

/**
 * Requests to move numbers away come first and are urgent, since they go ahead without an answer.
 * One without numbers is titled "a number".
 */
function portingTodos(world: World, { practiceId }: Caller) {
  const sentBack = transfersOf(world, practiceId).filter(({ stage }) => stage === 'needs_corrections')
  const asked = portOutsOf(world, practiceId).requests.filter(({ stage }) => stage === 'needs_answer')
  return [
    ...asked.map(({ id, numbers }) => ({
      id: `port_out:${id}`,
      kind: 'port_out_request',
      severity: 'urgent',
      title: `A request to move ${numbers[0]?.display_name ?? 'a number'} to another provider`,
      detail: 'If nobody answers in time, the move goes ahead.',
      action: action('answer_port_out', id, 'Answer'),
    })),
    ...sentBack.map(({ port_id, display_name }) => ({
      id: `port:${port_id}`,
      kind: 'port_needs_corrections',
      title: `The transfer of ${display_name} needs a correction`,
      detail: 'The carrier sent the request back.',
      action: action('fix_port', port_id, 'Fix it'),
    })),
  ]
}

/** The practice's to-dos, worked out from the other records, and the actions that settle them. */
export function todayRoutes(world: World, listLinkRequests: Handler | undefined): Routes {
  // `signedIn` refuses first, so the role is looked at only for a caller with a valid session and
  // a practice.
  const asAdmin = (handler: (request: Request, caller: Caller) => Answer) =>
    signedIn(world, (request, caller) =>
      isAdmin(world, caller) ? handler(request, caller) : refuse(403, 'ADMIN_REQUIRED', {}, 'Only admins can do this.'),
    )

  // An unknown id, another practice's invite and one that is no longer OPEN all get the same 404.
  // A withdrawn invite therefore can't be revived by sending it again.
  function changeInvite(id: unknown, { practiceId }: Caller, change: object): Answer {
    const invite = invitesOf(world).find(
      (one) => one.invite_id === id && one.practiceId === practiceId && one.status === 'OPEN',
    )
    if (!invite) return refuse(404, 'INVITE_NOT_FOUND', {}, 'That invite is gone.')
    Object.assign(invite, change)
    todosChanged(world, practiceId)
    return ok()
  }

  return {
    'GET /practice/todos': signedIn(world, async (request, caller) => {
      // The handler may be absent, and its answer may be a refusal without `items`; both count as
      // no link requests, so the other to-dos still arrive.
      const { items = [] } = recordOf((await listLinkRequests?.(request))?.body) as { items?: PendingLinkRequest[] }
      // The device that waits for approval gets no to-do about itself, but its owner can see one
      // on another device.
      const requests = items
        .filter(({ device_id }) => device_id !== caller.deviceId)
        .map((one) => linkRequestTodo(one, caller))
      const team = isAdmin(world, caller) ? [...portingTodos(world, caller), ...teamTodos(world, caller)] : []
      return ok({ items: [...requests, ...lineTodos(world, caller), ...team], generated_at: timestamp(world) })
    }),
    'POST /practice/members/:id/two-step-reminder': asAdmin(({ params: { id = '' } }) => {
      const reminders = twoStepReminders(world)
      // Without an earlier reminder the date is NaN, and NaN is never greater than the present, so
      // the first one goes out. After one at 9:00 on Monday, a request at 8:59 on Tuesday gets the
      // 429, and one at 9:00 passes.
      const next = Date.parse(reminders[id] ?? '') + DAY_MS
      if (next > world.now())
        return { status: 429, body: { error: { code: 'RATE_LIMITED', next_allowed_at: new Date(next).toISOString() } } }
      reminders[id] = timestamp(world)
      return ok({ sent_at: reminders[id] })
    }),
    'POST /practice/invites/:id/resend': asAdmin(({ params }, caller) =>
      changeInvite(params.id, caller, { expires_at: new Date(world.now() + 7 * DAY_MS).toISOString() }),
    ),
    'POST /practice/invites/revoke': asAdmin(({ body }, caller) =>
      changeInvite(recordOf(body).invite_id, caller, { status: 'REVOKED' }),
    ),
    'GET /practice/members/:id/devices': asAdmin(({ params: { id = '' } }, { practiceId }) =>
      ok({ devices: devicesOf(world, practiceId, [id]).map((device) => deviceRow(world, device)) }),
    ),
    'POST /practice/members/:id/devices/:device/remove': asAdmin(
      ({ params: { id = '', device = '' } }, { practiceId }) => {
        // Looks only among this member's devices in the caller's practice. For any other device
        // nothing is touched, and the answer is still a success with `removed` false.
        const removed = devicesOf(world, practiceId, [id]).some(({ deviceId }) => deviceId === device)
        if (removed) {
          revokeComputer(world, device)
          const { links, keys } = keyRecords(world)
          // Flags the keys of each scope the device was linked to. Unlike `deviceRow`, this takes
          // revoked links too, so access that ended earlier counts as well. A device linked to the
          // practice, line a and the inbox flags the keys of the first two; inbox keys are left
          // out.
          for (const link of links.filter(({ deviceId }) => deviceId === device))
            for (const key of keys.filter(
              ({ scope_type, scope_id }) =>
                scope_type === link.scope_type && scope_id === link.scope_id && scope_type !== 'inbox',
            ))
              key.rotationRequired = true
        }
        return ok({ removed, emailed: removed, scope: 'device' })
      },
    ),
  }
}
