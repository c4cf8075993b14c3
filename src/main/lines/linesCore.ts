import { asApiError, byStatus } from '#main/core/api/bodyOrThrow.ts'
import { createAsk } from '#main/core/api/createAsk.ts'
import { linePath } from '#main/core/api/paths.ts'
import type { LinesStore, MirroredLine } from '#main/core/database/linesStore.ts'
import type { ActiveSession } from '#main/core/lateBound.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { ApiRequest } from '#main/core/signedInRequest.ts'
import { currentLines, isReleased, type KnownLine, type LineRecord } from '#shared/lines/lines.ts'
import { toLinePortOut } from '#shared/lines/portOut.ts'
import { recordOf, textOrNull } from '#shared/values/read.ts'

import type { CallableLines } from './callableLines.ts'
import { checkedSettings } from './checkedSettings.ts'
import { isAmong, namesOf } from './lineMembers.ts'
import {
  isLineList,
  lineCanPlaceCalls,
  lineId,
  listedLines,
  listedMembers,
  ruleText,
  toLineRecord,
  type ListedLine,
} from './lineRecords.ts'

export interface LinesDeps {
  request: ApiRequest
  /** Rejects when nobody is signed in. */
  requireSession: () => Promise<{ practiceId: string }>
  activeSession: () => Promise<ActiveSession | null>
  epochGuard: () => () => boolean
  store: LinesStore
  callable: CallableLines
  /** A line is new, or someone has joined or left one, which no signal tells. */
  peopleChanged: () => unknown
  /** The person has joined colleagues on a line that was hidden from them, or that they only saw as an owner or an admin. */
  joined: (lineId: string) => unknown
  /** The last one has left a line. */
  abandoned: (lineId: string) => unknown
  now: () => number
  info: LogEvent
}

export function createLines({ request, requireSession, epochGuard, store, callable, now, info, ...deps }: LinesDeps) {
  const ask = createAsk({ request, requireSession })
  let peopleBefore: string | null = null

  /** With past lines, for histories. */
  function listKnown(practiceId?: string | null): KnownLine[] {
    return callable.sortOut(store.list(practiceId))
  }

  const list = (practiceId?: string | null): LineRecord[] => currentLines(listKnown(practiceId))

  /** Deletes nothing: what this computer has of a line stays readable after the line is gone. */
  async function refreshFromServer(): Promise<LineRecord[]> {
    const isCurrent = epochGuard()
    const { practiceId } = await requireSession()
    const me = namesOf(await deps.activeSession())
    const answer = await request(`/lines?practice_id=${encodeURIComponent(practiceId)}`, { usable: isLineList })
    if (answer.outcome !== 'done') throw byStatus('lines_fetch_failed', answer)
    if (!isCurrent()) throw new Error('No active session')

    const lines = listedLines(answer.data)
    // Whoever runs the practice has looked after the lines that nobody was on.
    const ofOthers = listKnown(practiceId).filter((line) =>
      line.gone ? !line.released : line.mine === false && !line.unattended,
    )
    const attended = new Set(list(practiceId).flatMap(({ id, unattended }) => (unattended ? [] : [id])))
    const unattended = lines.filter(({ members }) => Array.isArray(members) && members.length === 0).map(lineId)
    const at = now()
    store.save(lines.map((line) => ({ line: toLineRecord(line, practiceId, at), members: listedMembers(line, at) })))
    const listed = new Set(lines.filter((line) => !isReleased(line)).map(lineId))
    const released = [
      ...lines.filter(isReleased).map(lineId),
      // The service may stop listing them.
      ...listKnown(practiceId).flatMap((line) => (line.gone && line.released && !listed.has(line.id) ? [line.id] : [])),
      ...callable.askedFor(practiceId).filter((id) => !listed.has(id)),
    ]
    callable.remember(practiceId, {
      callable: lines.filter(lineCanPlaceCalls).map(lineId),
      gone: store.list(practiceId).flatMap(({ id }) => (listed.has(id) ? [] : [id])),
      released,
      asked: lines.filter(({ port_out }) => toLinePortOut(port_out)).map(lineId),
      unattended,
      ...(me && lines.some((line) => Array.isArray(line.members)) && { notMine: linesWithout(me, lines) }),
    })
    const joint = me ? linesWithColleagues(me, lines) : []
    for (const { id } of ofOthers) if (joint.includes(id)) deps.joined(id)
    for (const id of unattended) if (attended.has(id)) deps.abandoned(id)
    const people = JSON.stringify(
      lines.map((line) => [lineId(line), listedMembers(line, at)?.map(({ user_id }) => user_id)]),
    )
    if (peopleBefore !== null && people !== peopleBefore) deps.peopleChanged()
    peopleBefore = people
    info('lines_refreshed', { count: lines.length })
    return list(practiceId)
  }

  async function update(id: string, patch: unknown): Promise<LineRecord | null> {
    const isCurrent = epochGuard()
    const call = { method: 'PATCH', body: checkedSettings(patch), repeatable: true }
    await ask(linePath(id), 'line_update_failed', byStatus, call)
    if (isCurrent()) store.mirror(id, mirrored(recordOf(patch)))
    return store.get(id)
  }

  async function setLineStatus(id: string, status: string): Promise<void> {
    const call = { method: 'PATCH', body: { line_status: status }, repeatable: true }
    await ask(linePath(id, '/status'), 'line_status_update_failed', asApiError, call)
  }

  return { list, listKnown, get: store.get, refreshFromServer, update, setLineStatus }
}

/** The lines that the person sees, as an owner or an admin, without being on them. */
const linesWithout = (me: string[], lines: ListedLine[]): string[] =>
  lines.filter(({ members }) => Array.isArray(members) && !isAmong(members, me)).map(lineId)

const linesWithColleagues = (me: string[], lines: ListedLine[]): string[] =>
  lines
    .filter(
      ({ members }) => Array.isArray(members) && isAmong(members, me) && !members.every((one) => isAmong([one], me)),
    )
    .map(lineId)

/** Only what the patch names; everything else of it lives at the service. */
function mirrored(patch: Record<string, unknown>): MirroredLine {
  return {
    ...(typeof patch.display_name === 'string' ? { display_name: patch.display_name } : {}),
    ...('forwarding_rule' in patch ? { forwarding_rule: ruleText(patch.forwarding_rule) } : {}),
    ...('ai_enabled' in patch ? { ai_enabled: patch.ai_enabled ? 1 : 0 } : {}),
    ...('timezone' in patch ? { timezone: textOrNull(patch.timezone) } : {}),
  }
}
