/*
 * Holds the decisions behind the to-do rows: where an action leads, how a row is worded, which
 * group it belongs to and in what order it stands. The functions keep no state and send no
 * requests; time, admin rights and the folded state are passed in. An approval passes through
 * twice, first as wording for the open request, then as an ApprovedDeviceRow that mergeApproved
 * sets back among the to-dos.
 */
import { supportMail } from '#renderer/frame/help/supportMail.ts'
import { TEXTING_PATH } from '#renderer/frame/shell/navigation.ts'
import { transferPath } from '#renderer/lines/linesPaths.ts'
import type { PracticeTodo, PracticeTodoAction } from '#shared/practice/practiceTodos.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { oneOf, textOf, textOrNull } from '#shared/values/read.ts'
import { firstName, possessive } from '#shared/values/words.ts'

/**
 * Callers cut their lists with this number and showMoreLabel counts with it, so both have to use
 * the same constant.
 */
export const COLLAPSED_ROWS = 3

const INLINE = {
  approve_link_request: 'approve',
  deny_link_request: 'deny',
  send_two_step_reminder: 'remind',
  resend_invite: 'resend',
  revoke_invite: 'revoke',
  reopen_line: 'reopen',
  review_legal: 'legal',
  confirm_recovery_code: 'confirm_code',
} as const

export type InlineAction = (typeof INLINE)[keyof typeof INLINE]
export type TodoRoute =
  | { kind: 'inline'; action: InlineAction }
  | { kind: 'navigate'; path: string }
  | { kind: 'external'; url: string }

function pathOf({ kind, target }: PracticeTodoAction): string {
  // Encoded, because the target becomes one path segment: "a/b" turns into "a%2Fb" instead of
  // adding a level. Without a target, id is falsy and the line kinds fall back to the list of
  // lines.
  const id = target && encodeURIComponent(target)
  switch (kind) {
    case 'add_e911_address':
    case 'fix_e911':
    case 'check_forwarding':
      return id ? `/lines/${id}/details` : '/lines'
    case 'fix_port':
      // transferPath gets the raw target, not the encoded id.
      return target ? transferPath(target) : '/lines'
    case 'answer_port_out':
    case 'open_port_out':
      return id ? `/lines/port-out/${id}` : '/lines'
    case 'add_line':
      return '/lines?add=1'
    case 'open_device_waiting':
      return '/settings?tab=sign-in'
    case 'fix_texting_registration':
      return TEXTING_PATH
    case 'verify_identity':
      return '/settings?tab=practice-details'
    case 'save_recovery_code':
    case 'turn_on_key_backup':
      return '/settings?tab=security'
    // An action kind this app doesn't know still leads somewhere.
    default:
      return '/settings'
  }
}

export function todoRoute(action: PracticeTodoAction): TodoRoute {
  // Inline kinds are looked up first. They have no case in pathOf and would otherwise end at the
  // settings page.
  const inline = Object.entries(INLINE).find(([kind]) => kind === action.kind)
  if (inline) return { kind: 'inline', action: inline[1] }
  if (action.kind === 'contact_support') return { kind: 'external', url: supportMail('Kivo support') }
  return { kind: 'navigate', path: pathOf(action) }
}

export const deviceWordOf = ({ data }: PracticeTodo) =>
  oneOf(['computer', 'phone'] as const, data.device_kind) ?? 'device'
const requesterOf = ({ data }: PracticeTodo) => firstName(textOf(data.requester_name)) ?? 'your colleague'

export function approveCopy(todo: PracticeTodo) {
  const [own, device, name] = [todo.data.own_device === true, deviceWordOf(todo), requesterOf(todo)]
  const ownRefusal = own ? 'Not mine' : `Not ${name}`
  // The detail keeps its first sentence without the full stop: "New laptop. Asked today." becomes
  // "New laptop". A lone "Asked today." has no stop followed by a space, so the split leaves it
  // whole and the replace trims it.
  return {
    detail: todo.detail.split(/(?<=\S)\.\s/)[0]?.replace(/\.$/, '') ?? '',
    ask: own
      ? `Read the code on your new ${device}. Approve only if it matches.`
      : `Ask ${name} to read the code on the new ${device}. Approve only if it matches.`,
    refuse: todo.secondary?.kind === 'deny_link_request' ? todo.secondary.label : ownRefusal,
  }
}

/** A device approved here. It stays in the list, so that a mistake can be taken back at once. */
export interface ApprovedDeviceRow {
  /**
   * The same id as the request's to-do, by which mergeApproved recognises and drops that to-do.
   */
  id: string
  index: number
  title: string
  detail: string
  ownDevice: boolean
  /**
   * Null when the request didn't name the requester. A colleague's device then can't be removed
   * from its row.
   */
  requesterSub: string | null
  deviceId: string | null
  deviceLabel: string
}

export function approvedRow(todo: PracticeTodo, index: number): ApprovedDeviceRow {
  const ownDevice = todo.data.own_device === true
  const deviceLabel = deviceWordOf(todo)
  const whose = ownDevice ? 'Your' : possessive(firstName(textOf(todo.data.requester_name)) ?? 'A colleague')
  return {
    id: todo.id,
    index,
    title: `${whose} ${deviceLabel} can now use Kivo`,
    detail: ownDevice
      ? 'Approved just now. Calls and texts for your lines will reach it.'
      : 'Approved by you just now. Calls and texts for their lines will reach it.',
    ownDevice,
    requesterSub: textOrNull(todo.data.requester_sub),
    deviceId: textOrNull(todo.data.device_id),
    deviceLabel,
  }
}

/**
 * Kinds not listed count as unable to wait, so a new kind appears in the upper group until it is
 * added here.
 */
const CAN_WAIT =
  /^(invite_(pending|expired)|two_step_off|recovery_code_missing|key_backup_(off|changed)|missed_visit_fee_offer|stripe_billing_seen)$/

/** Nobody is held up by it: it stands below the clients who wait. */
export const canWait = ({ kind, severity }: PracticeTodo): boolean => severity !== 'urgent' && CAN_WAIT.test(kind)

export type GroupRow = { type: 'todo'; todo: PracticeTodo } | { type: 'approved'; approved: ApprovedDeviceRow }

/** Urgent to-dos come first, so that collapsing the group never hides one. An approved device takes its request's place. */
export function mergeApproved(items: readonly PracticeTodo[], approved: readonly ApprovedDeviceRow[]): GroupRow[] {
  // toSorted is stable, so the service's order holds among the urgent to-dos and among the rest.
  const rows: GroupRow[] = items
    .filter((todo) => !approved.some(({ id }) => id === todo.id))
    .toSorted((one, other) => Number(other.severity === 'urgent') - Number(one.severity === 'urgent'))
    .map((todo) => ({ type: 'todo', todo }))
  // Inserting from the lowest index up keeps earlier insertions in place. With to-dos a, b, c and
  // devices X at 0 and Y at 2, the result is X, a, Y, b, c; the other way round, X would push Y to
  // 3. An index past the end appends.
  for (const row of approved.toSorted((one, other) => one.index - other.index))
    rows.splice(row.index, 0, { type: 'approved', approved: row })
  return rows
}

export function todosGroupTitle(items: readonly PracticeTodo[]): string {
  const personal = items.filter(({ audience }) => audience === 'personal').length
  // This also covers an empty list, as when only approved devices are left.
  if (personal === 0) return 'For your practice'
  return personal === items.length ? 'For you' : 'For you and your practice'
}

export function showMoreLabel(rows: number, expanded: boolean): string | null {
  if (rows <= COLLAPSED_ROWS) return null
  // Five rows give "Show 2 more"; three or fewer get no toggle.
  return expanded ? 'Show fewer' : `Show ${rows - COLLAPSED_ROWS} more`
}

export const canRemoveApproved = ({ ownDevice }: ApprovedDeviceRow, admin: boolean): boolean => ownDevice || admin

/**
 * An unreadable time makes the difference NaN, which is not below a day, so the to-do counts as
 * not reminded.
 */
export const remindedRecently = ({ kind, data }: PracticeTodo, now: number): boolean =>
  kind === 'two_step_off' && now - Date.parse(textOf(data.reminded_at)) < DAY_MS

export const actionStyle = ({ kind, severity }: PracticeTodo): 'soft' | 'link' =>
  severity === 'urgent' || kind === 'link_request' ? 'soft' : 'link'
