import { asApiError } from '#main/core/api/bodyOrThrow.ts'
import { createAsk, type AskDeps } from '#main/core/api/createAsk.ts'
import { linePath } from '#main/core/api/paths.ts'
import type { LinesStore } from '#main/core/database/linesStore.ts'
import type { MetaStore } from '#main/core/database/metaStore.ts'
import type { ActiveSession } from '#main/core/lateBound.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import type { ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { unsettled } from '#main/core/unsettled.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { isReleased, type LineRecord, type NewLine, type NewLineOptions } from '#shared/lines/lines.ts'
import { errorIn, numberOrNull, recordOf, textOrNull } from '#shared/values/read.ts'

import type { CallableLines } from './callableLines.ts'
import { namesOf } from './lineMembers.ts'
import { isLineList, lineId, lineNumber, listedLines, toLineRecord, type ListedLine } from './lineRecords.ts'
import { createOrderedLine, type NewMember } from './orderedLine.ts'

const SEARCHED = ['area_code', 'city', 'state', 'type', 'country', 'contains', 'limit'] as const

export interface LineNumbersDeps extends AskDeps {
  requireSession: () => Promise<{ practiceId: string }>
  activeSession: () => Promise<ActiveSession | null>
  epochGuard: () => () => boolean
  store: LinesStore
  callable: Pick<CallableLines, 'markGone'>
  /** The lines that the practice has, as last heard. */
  list: (practiceId?: string) => LineRecord[]
  meta: MetaStore
  unsettled: Pick<typeof unsettled, 'send'>
  ensureLineKeypair: (lineId: string) => Promise<'created' | 'has_key' | 'unknown'>
  addMember: (lineId: string, userId: string, role?: string) => Promise<void>
  refreshFromServer: () => Promise<LineRecord[]>
  clearCallFromLines: () => void
  closeSecureChats: (lineId: string) => Promise<void>
  now: () => number
  info: LogEvent
  warn: LogEvent
}

/** Finding a number, making it a line of the practice, and giving a line up. */
export function createLineNumbers(deps: LineNumbersDeps) {
  const { request, store, info, warn } = deps
  const ask = createAsk(deps)
  const ordered = createOrderedLine(deps.meta)
  let underWay = 0

  async function searchAvailable(wanted: unknown): Promise<unknown[]> {
    const given = recordOf(wanted)
    const query = new URLSearchParams()
    for (const name of SEARCHED) {
      const value = textOrNull(given[name]) ?? numberOrNull(given[name])
      if (value !== null) query.set(name, String(value))
    }
    const usable = (data: unknown) => Array.isArray(recordOf(data).numbers)
    const body = await ask(`/lines/available?${query.toString()}`, 'number_search_failed', asApiError, { usable })
    return recordOf(body).numbers as unknown[]
  }

  /** Succeeds once the number is the practice's: later failures are reported and can be retried. */
  async function provision(phoneNumber: string, displayName: string, options: NewLineOptions = {}): Promise<NewLine> {
    underWay += 1
    try {
      return await makeLine(phoneNumber, displayName, options)
    } finally {
      underWay -= 1
    }
  }

  async function makeLine(phoneNumber: string, displayName: string, options: NewLineOptions): Promise<NewLine> {
    const isCurrent = deps.epochGuard()
    const session = await deps.activeSession()
    if (!session?.token) throw new Error('No active session')
    const members = [...(options.assignedMembers ?? [])]
    const me = namesOf(session) ?? []
    if (options.addSelf && !members.some((member) => me.includes(member.userId))) {
      if (!me[0]) throw new Error('Cannot add yourself to the line — session has no user email')
      members.push({ userId: me[0], role: 'admin' })
    }

    if (members.length > 0) ordered.keep(session.practiceId, { number: phoneNumber, members })
    const made = await order(phoneNumber, displayName, options)
    const id = lineId(made)
    const record = toLineRecord(
      { telnyx_number: phoneNumber, display_name: displayName, ...made },
      session.practiceId,
      deps.now(),
    )
    // Another person's or practice's session must not be used for the rest.
    if (!isCurrent()) {
      warn('provision_session_ended', { line_id: id })
      return { ...record, members_not_added: members.map(({ userId }) => userId) }
    }
    store.save([{ line: record, members: null }])
    const notAdded = await handOver(id, members)
    ordered.forget(session.practiceId)
    await deps.refreshFromServer().catch(warnOf(warn, 'provision_refresh_failed', { line_id: id }))
    info('line_provisioned_client', {
      line_id: id,
      members_assigned: members.length - notAdded.length,
      self_included: members.some((member) => me.includes(member.userId)),
    })
    return { ...(store.get(id) ?? record), members_not_added: notAdded }
  }

  /** Gives the line its key and its members, and returns who couldn't be added. */
  async function handOver(id: string, members: readonly NewMember[]): Promise<string[]> {
    await makeKey(id)
    const notAdded: string[] = []
    for (const { userId, role } of members) {
      // One after the other, so that each has the line's key before the next one is asked for.
      await deps.addMember(id, userId, role).catch((error: unknown) => {
        notAdded.push(userId)
        warn('provision_member_assign_failed', { line_id: id, user_id: userId, error: String(error) })
      })
    }
    deps.clearCallFromLines()
    return notAdded
  }

  /** For an order that went through after Kivo had ended: puts its people on the line, if nobody is on it yet. */
  async function finishOrder(): Promise<void> {
    const practiceId = (await deps.activeSession())?.practiceId
    const order = practiceId && underWay === 0 ? ordered.get(practiceId) : null
    const line = order && deps.list(practiceId).find(({ telnyx_number }) => samePhone(telnyx_number, order.number))
    if (!practiceId || !line) return
    underWay += 1
    try {
      const isLeft = store.members(line.id).length === 0
      if (isLeft) info('ordered_line_found', { line_id: line.id })
      // The next refresh tries again when nobody could be added.
      if (!isLeft || (await handOver(line.id, order.members)).length < order.members.length) ordered.forget(practiceId)
    } finally {
      underWay -= 1
    }
  }

  /** The new line as the service has it. */
  async function order(phoneNumber: string, displayName: string, options: NewLineOptions): Promise<ListedLine> {
    const wanted = {
      phone_number: phoneNumber,
      display_name: displayName,
      ...given('emergency_address_id', options.emergencyAddressId),
      ...given('emergency_line_id', options.emergencyLineId),
      ...given('forwarded_from', options.forwardedFrom),
    }
    const answer = await deps.unsettled.send(
      { operation: 'provision_line', target: phoneNumber, content: wanted },
      () => wanted,
      ({ body }) =>
        request('/lines', { method: 'POST', body, usable: (data) => lineId(recordOf(recordOf(data).data)) !== '' }),
      () => findOrder(phoneNumber),
    )
    // An order from before a restart may have gone through without a response; its number is then taken, by this practice.
    const isTaken = errorIn(answer.data).code === 'NUMBER_UNAVAILABLE'
    const settled = (isTaken && (await findOrder(phoneNumber).catch(() => null))) || answer
    if (settled.outcome !== 'done') throw asApiError('line_provision_failed', answer)
    return recordOf(recordOf(settled.data).data)
  }

  async function findOrder(phoneNumber: string): Promise<ServiceAnswer | null> {
    const lines = await listed()
    if (!lines) throw new Error('lines_fetch_failed')
    const line = lines.find((one) => samePhone(lineNumber(one), phoneNumber))
    return line ? { status: 200, outcome: 'done', data: { data: line } } : null
  }

  /** A line without a key gets one when the keys are opened next. */
  async function makeKey(id: string): Promise<void> {
    const made = await deps.ensureLineKeypair(id).catch((error: unknown) => String(error))
    if (made === 'created') info('line_keypair_created_on_provision', { line_id: id })
    else if (made !== 'has_key') warn('line_keypair_creation_failed', { line_id: id, error: made })
  }

  /** Its calls and texts stay readable under its name. */
  async function deactivate(id: string): Promise<void> {
    const isCurrent = deps.epochGuard()
    const { practiceId } = await deps.requireSession()
    // Afterwards the service closes none of them for us, and a client could go on writing to nobody.
    await deps.closeSecureChats(id)
    const answer = await request(linePath(id), { method: 'DELETE' })
    if (!(await isGone(id, answer))) throw asApiError('line_deactivate_failed', answer)
    if (isCurrent()) deps.callable.markGone(practiceId, id)
    deps.clearCallFromLines()
    info('line_deactivated_client', { line_id: id })
  }

  async function isGone(id: string, { outcome, status }: { outcome: string; status: number }): Promise<boolean> {
    if (outcome !== 'unknown' && status !== 404) return outcome === 'done'
    const lines = await listed()
    return lines !== null && !lines.some((line) => lineId(line) === id)
  }

  /** The practice's lines; null when they can't be fetched. */
  async function listed(): Promise<ListedLine[] | null> {
    const { outcome, data } = await request('/lines', { usable: isLineList })
    return outcome === 'done' ? listedLines(data).filter((line) => !isReleased(line)) : null
  }

  return { searchAvailable, provision, finishOrder, deactivate }
}

/** What a page may choose. The practice's business identity is not among it. */
export function provisionOptionsFrom(options: NewLineOptions): NewLineOptions {
  const emergencyLineId = textOrNull(options.emergencyLineId)
  return {
    assignedMembers: options.assignedMembers ?? [],
    addSelf: options.addSelf === true,
    emergencyAddressId: textOrNull(options.emergencyAddressId),
    emergencyLineId: emergencyLineId && /^[\w-]{1,100}$/.test(emergencyLineId) ? emergencyLineId : null,
    forwardedFrom: textOrNull(options.forwardedFrom),
  }
}

const given = (name: string, value: unknown) => (textOrNull(value) ? { [name]: value } : {})
