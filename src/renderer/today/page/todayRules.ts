/*
 * Holds the rules of Today as plain functions without state: what stands under now and what in the
 * spine, how a moment is worded, and what each line is doing. The current time comes in as an
 * argument where it matters.
 */
import { silenceOf, type WhoIsRung } from '#renderer/lines/routing/lineStatus.ts'
import type { NeedYouRow } from '#renderer/today/needYou/needYouRow.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { aiWhenOf } from '#shared/lines/lineRouting.ts'
import type { LineRecord, ServerLine } from '#shared/lines/lines.ts'
import { dayOffset, formatDate } from '#shared/time/day.ts'
import { spineTime } from '#ui/spine/spineText.ts'

/**
 * Crises keep the order they came in, and the rest goes newest first. toSorted works on a copy.
 */
export const splitNeedYou = (rows: readonly NeedYouRow[]) => ({
  now: rows.filter(({ kind }) => kind === 'crisis'),
  spine: rows.filter(({ kind }) => kind !== 'crisis').toSorted((one, other) => other.at - one.at),
})

export const splitE911 = <Row extends { tone: string }>(rows: readonly Row[]) => ({
  now: rows.filter(({ tone }) => tone === 'urgent'),
  spine: rows.filter(({ tone }) => tone !== 'urgent'),
})

export const nowLabel = (now: number): string => spineTime(new Date(now)).time

/** A clock time alone would pass for today's. */
export const asOfLabel = (at: number, now: number): string =>
  dayOffset(at, now) === 0
    ? nowLabel(at)
    : `${nowLabel(at)} ${spineTime(new Date(at)).ampm} on ${formatDate(at, 'monthDay')}`

export const lineSummaries = (
  lines: readonly LineRecord[],
  atService: readonly ServerLine[],
  now: number,
  whoIsRung: (line: ServerLine) => WhoIsRung | null,
  aiOff: (lineId: string) => boolean | null,
) =>
  lines.map(({ id, display_name, telnyx_number, ai_enabled }) => {
    const number = formatPhone(telnyx_number)
    const line = atService.find((one) => one.id === id)
    // A line that the service hasn't listed can't be called silent.
    const silence = line ? silenceOf(line, now, whoIsRung(line)) : null
    // Silence rules out the AI. An answer of null from aiOff means unknown, and comparing with
    // false keeps that from counting as on.
    const ai = !silence && (line ? aiWhenOf(line.forwarding_rule, aiOff(id) === false) !== 'off' : !!ai_enabled)
    // The status is the first that applies: the silence, the AI, then the number. A line without a
    // display name shows its number as the name too.
    return { id, name: display_name || number, silent: !!silence, ai, status: silence ?? (ai ? 'Kivo AI on' : number) }
  })

/**
 * For a/b and details this gives /lines/a%2Fb/details, and without a tab nothing follows the id.
 */
export const linePath = (lineId: string, tab = ''): string => `/lines/${encodeURIComponent(lineId)}${tab && `/${tab}`}`
