/*
 * Translates the loosely typed fields of a call log into columns of the call history. Each group
 * of marks has its own function, and callLogColumns merges several of them into one set. Null from
 * a column function means that the group is absent and its columns stay untouched, while null
 * inside a column clears it. Unknown kinds, statuses and reasons are filtered against fixed lists
 * before anything is stored.
 */
import {
  CRISIS_REASONS,
  CRISIS_STEP_KINDS,
  CRISIS_STEP_RESULTS,
  TRANSFER_STATUSES,
  type AiTransfer,
  type CrisisStep,
} from '#shared/calls/callHistory.ts'
import { isCrisisOutcome } from '#shared/calls/callKind.ts'
import { screeningFromLog, sealedScreening } from '#shared/calls/callScreening.ts'
import { crisisStanding } from '#shared/calls/crisis.ts'
import { oneOf, recordOf, textOrNull, timeOrNull } from '#shared/values/read.ts'

// The practice's marks on a call, as columns of the call history. A field that the source omits keeps its stored value;
// an empty one clears it.

type Source = Readonly<Record<string, unknown>>

/**
 * Blank text and values that aren't text both become null.
 */
const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : '') || null
const nameOf = (value: unknown) => trimmed(recordOf(value).name)

export const isCrisisReason = (value: unknown) => oneOf(CRISIS_REASONS, value) !== null

function normalizeCrisisSteps(raw: unknown): CrisisStep[] | null {
  if (!Array.isArray(raw)) return null
  // A step of an unknown kind is left out, and the others keep their order.
  return raw.flatMap((value): CrisisStep[] => {
    const step = recordOf(value)
    const kind = oneOf(CRISIS_STEP_KINDS, step.kind)
    if (!kind) return []
    const at = timeOrNull(step.at)
    // Only a "tried" step names a person and has a result; a result that isn't on the list counts
    // as "failed".
    return kind === 'tried'
      ? [{ kind, at, name: trimmed(step.name), result: oneOf(CRISIS_STEP_RESULTS, step.result) ?? 'failed' }]
      : [{ kind, at }]
  })
}

export function parseCrisisSteps(json: string | null): CrisisStep[] | null {
  try {
    // A null column becomes an empty string, which JSON.parse rejects, so it ends in the catch
    // like damaged JSON.
    const steps: unknown = JSON.parse(json ?? '')
    if (!Array.isArray(steps)) return null
    return steps.flatMap((value): CrisisStep[] => {
      const step = recordOf(value)
      const kind = oneOf(CRISIS_STEP_KINDS, step.kind)
      // Here the other stored fields are kept as they are; only the kind and the time are checked.
      return kind ? [{ ...step, kind, at: typeof step.at === 'number' ? step.at : null }] : []
    })
  } catch {
    return null
  }
}

function peopleColumns(source: Source) {
  // These marks go as one group: any one of the three keys is enough to write all four columns,
  // with null where the source has no value.
  if (!['answered_by', 'called_back', 'crisis_steps'].some((key) => key in source)) return null
  const calledBack = recordOf(source.called_back)
  const steps = normalizeCrisisSteps(source.crisis_steps)
  return {
    answered_by_name: nameOf(source.answered_by),
    called_back_at: timeOrNull(calledBack.at),
    called_back_by_name: nameOf(calledBack.by),
    crisis_steps: steps?.length ? JSON.stringify(steps) : null,
  }
}

export function crisisHandledColumns(source: Source) {
  if (!('crisis_handled' in source)) return null
  const handled = recordOf(source.crisis_handled)
  // Without a readable time the mark counts as not set, so the name and the reason are cleared
  // with it.
  const at = timeOrNull(handled.handled_at)
  return {
    crisis_handled_at: at,
    crisis_handled_by_name: at === null ? null : nameOf(handled.handled_by),
    crisis_handled_reason: at === null ? null : oneOf(CRISIS_REASONS, handled.reason),
  }
}

export function callDoneColumns(source: Source) {
  if (!('done' in source)) return null
  const done = recordOf(source.done)
  const at = timeOrNull(done.done_at)
  return { done_at: at, done_by_name: at === null ? null : nameOf(done.done_by) }
}

export function allowedColumns(source: Source) {
  if (!('allowed' in source)) return null
  const allowed = recordOf(source.allowed)
  const at = timeOrNull(allowed.at)
  return { allowed_at: at, allowed_by_name: at === null ? null : nameOf(allowed.by) }
}

/**
 * Undefined means that the log says nothing about a transfer, so the stored one stays; null means
 * that there is no usable one, which clears it.
 */
export function parseAiTransfer(raw: unknown): AiTransfer | null | undefined {
  if (raw === undefined) return undefined
  let record = recordOf(raw)
  // The transfer may arrive as JSON text as well as an object.
  if (typeof raw === 'string')
    try {
      record = recordOf(JSON.parse(raw))
    } catch {
      return null
    }
  const status = oneOf(TRANSFER_STATUSES, record.status)
  if (!status) return null
  // Trimmed before it is cut to 80 characters, so a blank name becomes null and "another line" can
  // take its place.
  const name = (value: unknown) => trimmed(value)?.slice(0, 80) ?? null
  return { to_name: name(record.to_name) ?? 'another line', status, answered_by_name: name(record.answered_by_name) }
}

/** Whether the caller is sealed with a key that this computer lacks, rather than withheld. */
export const callerColumns = (sealed: unknown, opened: unknown) => ({
  caller_shut: textOrNull(sealed) !== null && opened === null ? 1 : 0,
})

/**
 * A possible crisis stays one, whatever became of the call afterwards. A computer that was off meanwhile only learns of it
 * from what the call's escalation led to.
 */
export function outcomeIn(log: Source): string {
  const outcome = textOrNull(log.outcome) ?? 'missed'
  const status = textOrNull(recordOf(log.crisis).status)
  // An outbound call, an outcome that is a crisis already and a status that doesn't stand as a
  // crisis all keep the outcome. Otherwise an inbound "missed" with the status "988_given" becomes
  // "crisis_988", and with another standing status "crisis_escalated".
  if (log.direction === 'outbound' || isCrisisOutcome(outcome) || !crisisStanding(status, null)) return outcome
  return status === '988_given' ? 'crisis_988' : 'crisis_escalated'
}

/** What a call log says beyond the call itself, whether it came by the feed or by the history fetch. */
export function callLogColumns(log: Source, openedScreening: unknown) {
  const crisis = recordOf(log.crisis)
  const crisisStatus = textOrNull(crisis.status)
  const screening = screeningFromLog(log, sealedScreening(openedScreening))
  const transfer = parseAiTransfer(log.ai_transfer)
  // Spreading null adds no keys, so a group that is absent from the log is absent from the result
  // too.
  return {
    ...(crisisStatus ? { crisis_status: crisisStatus, crisis_connected_to: textOrNull(crisis.connected_to) } : {}),
    ...crisisHandledColumns(log),
    ...callDoneColumns(log),
    ...peopleColumns(log),
    ...(screening === undefined ? {} : { screening: screening && JSON.stringify(screening) }),
    ...(transfer === undefined ? {} : { ai_transfer: transfer && JSON.stringify(transfer) }),
  }
}
