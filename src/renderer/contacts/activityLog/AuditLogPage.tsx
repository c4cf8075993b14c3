/*
 * Shows the practice's calls as a log by day, with counters and filters for the kind of event and
 * the line. The chosen line goes into the read itself, while the chosen kind only narrows what has
 * been read. Rows become entries through `logEntries`, whose order, newest first, the day headings
 * rely on. “Show older” reads the whole list again with a doubled limit instead of fetching a next
 * page.
 */
import './auditLog.css'
import { Select } from 'antd'
import { Fragment, useMemo, useRef, useState } from 'react'

import { useClientNames } from '#renderer/data/clients/useContactNames.ts'
import { usePastOwners } from '#renderer/data/clients/usePastOwners.ts'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { ShowOlder } from '#renderer/data/reading/ShowOlder.tsx'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { ownersNameAt } from '#shared/clients/phoneOwners.ts'
import { dayOffset, shortDate, timeLabel } from '#shared/time/day.ts'
import {
  AlertTriangleIcon,
  ClockIcon,
  FormIcon,
  PhoneAiIcon,
  PhoneIcon,
  PhoneMissedIcon,
  PhoneOutgoingIcon,
  VoicemailIcon,
  type KivoIcon,
} from '#ui/icons/icons.ts'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { Page } from '#ui/page/Page.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { Toolbar } from '#ui/page/Toolbar.tsx'
import { useNow } from '#ui/useNow.ts'

import { formatDateLabel, logEntries, type EntryType, type LogEntry } from './logEntries.ts'

/**
 * The first read's limit; showing older calls takes it to 1000, then 2000.
 */
const CALLS_READ = 500

/**
 * The order here is also the order of the choices in the filter.
 */
const TYPES: Record<EntryType, { label: string; Icon: KivoIcon }> = {
  crisis: { label: 'Crisis', Icon: AlertTriangleIcon },
  ai_call: { label: 'AI Calls', Icon: PhoneAiIcon },
  intake: { label: 'Intakes', Icon: FormIcon },
  missed: { label: 'Missed', Icon: PhoneMissedIcon },
  voicemail: { label: 'Voicemails', Icon: VoicemailIcon },
  call: { label: 'Answered', Icon: PhoneIcon },
}
const TYPE_OPTIONS = Object.entries(TYPES).map(([value, { label }]) => ({ value, label }))
/**
 * The kinds with a counter, in the order shown. Voicemails and answered calls can be picked in the
 * filter only.
 */
const COUNTED = ['ai_call', 'intake', 'crisis', 'missed'] as const

/**
 * There can be more rows than the limit, so the row at `limit - 1`, not the last one, tells how
 * far back the log is complete. With a limit of 500, the 500th row's time becomes `oldest`; with
 * 499 rows it is null, and nothing older is offered.
 */
async function readCalls(lineId: string | null, limit: number) {
  const { calls } = window.kivo
  const rows = await (lineId ? calls.list(lineId, { limit }) : calls.listAll({ limit }))
  // Behind the newest calls come older ones that still wait.
  return { rows, oldest: rows[limit - 1]?.created_at ?? null }
}

export function AuditLogPage({ knownLines: lines }: PageProps<'AuditLogPage'>) {
  const [type, setType] = useState<EntryType | null>(null)
  const [lineId, setLineId] = useState<string | null>(null)
  // A ref, because a new limit shouldn't render anything by itself: `load` reads it when it runs.
  // It outlives a change of line, so after one “Show older” another line is read with 1000 as
  // well.
  const limit = useRef(CALLS_READ)
  // The line is part of the key, as each line has its own list. The limit isn't, so a longer read
  // replaces the list under the same key.
  const calls = useLoad({
    key: ['contacts', 'activityLog', lineId],
    load: () => readCalls(lineId, limit.current),
    live: { signals: ['calls'], pollMs: false },
  })
  const since = calls.data?.oldest ?? null

  // The limit has to grow before the reload, which would otherwise read the same calls again.
  async function showOlder(): Promise<void> {
    limit.current *= 2
    await calls.reload()
  }

  const today = useNow('day').getTime()
  const entries = useMemo(() => logEntries(calls.data?.rows ?? []), [calls.data])
  const names = useClientNames(entries.map(({ phone }) => phone))
  const owners = usePastOwners()
  // Only the rows are narrowed. The counters below count `entries`, so they keep their numbers
  // while a kind is chosen.
  const shown = type ? entries.filter((entry) => entry.type === type) : entries

  // Clearing an antd Select passes undefined to `onChange`; both handlers turn it into the null
  // that stands for all events or all lines.
  const filters = (
    <>
      <Select<EntryType | null>
        className="kivo-audit-log__filter"
        aria-label="Kind of event"
        placeholder="All events"
        allowClear
        options={TYPE_OPTIONS}
        value={type}
        onChange={(chosen) => setType(chosen ?? null)}
      />
      <Select<string | null>
        className="kivo-audit-log__filter"
        aria-label="Line"
        placeholder="All lines"
        allowClear
        options={lines.map(({ id, display_name }) => ({ value: id, label: display_name }))}
        value={lineId}
        onChange={(chosen) => setLineId(chosen ?? null)}
      />
    </>
  )

  // Each entry is compared with the one above it, and a heading goes in where the day changes; the
  // first is compared with time 0 and so gets one too. The name is that of the number's owner at
  // the time of the call, then the formatted number, then “Unknown”. If nothing is shown, the
  // title says how far back was read: “No missed events since …” when the limit was reached, else
  // just “No missed events”.
  return (
    <Page header={<Toolbar title="Activity" actions={filters} />}>
      <Loaded from={calls} what="calls" placeholder={<SkeletonList rows={8} label="Loading activity" />}>
        {() => (
          <>
            <div className="kivo-audit-log__counters">
              {COUNTED.map((counted) => (
                <SummaryPill
                  key={counted}
                  type={counted}
                  count={entries.filter((entry) => entry.type === counted).length}
                  active={type === counted}
                  onPress={() => setType(type === counted ? null : counted)}
                />
              ))}
            </div>
            {shown.length === 0 ? (
              <EmptyState
                icon={<ClockIcon size={22} />}
                title={
                  (type ? `No ${type.replace('_', ' ')} events` : 'No activity') +
                  (since ? ` since ${shortDate(since, today)}` : type ? '' : ' yet')
                }
              />
            ) : (
              <div>
                {shown.map((entry, index) => (
                  <Fragment key={entry.key}>
                    {dayOffset(entry.time, shown[index - 1]?.time ?? 0) !== 0 && (
                      <h2 className="kivo-audit-log__day">{formatDateLabel(entry.time, today)}</h2>
                    )}
                    <EntryRow
                      entry={entry}
                      party={
                        ownersNameAt(owners, entry.phone, entry.time, names[entry.phone]) ??
                        (formatPhone(entry.phone) || 'Unknown')
                      }
                      lineName={lines.find(({ id }) => id === entry.lineId)?.display_name}
                    />
                  </Fragment>
                ))}
              </div>
            )}
            {since && <ShowOlder what="activity" load={showOlder} />}
          </>
        )}
      </Loaded>
    </Page>
  )
}

interface SummaryPillProps {
  type: EntryType
  count: number
  active: boolean
  onPress: () => void
}

/**
 * `data-alert` becomes undefined, not false, when there is no crisis to count: React would write
 * false out as the text “false”, and a style for the bare attribute would still match.
 */
function SummaryPill({ type, count, active, onPress }: SummaryPillProps) {
  return (
    <button
      type="button"
      className="kivo-audit-log__counter"
      data-type={type}
      data-alert={(type === 'crisis' && count > 0) || undefined}
      aria-pressed={active}
      onClick={onPress}
    >
      <b>{count}</b> {TYPES[type].label}
    </button>
  )
}

/**
 * Only an answered call changes its icon when it went out; the other kinds keep theirs in both
 * directions. The `title` holds the full text in case the visible one is cut. A line that isn't
 * among the known ones leaves its cell empty.
 */
function EntryRow({ entry, party, lineName }: { entry: LogEntry; party: string; lineName: string | undefined }) {
  const { type, title, outbound, duration, time } = entry
  const Icon = type === 'call' && outbound ? PhoneOutgoingIcon : TYPES[type].Icon
  return (
    <div className="kivo-audit-log__row" data-type={type}>
      <Icon size={16} className="kivo-audit-log__icon" />
      <span className="kivo-text-cut" title={`${title} — ${party}`}>
        {title} — {party}
      </span>
      <span className="kivo-text-cut kivo-audit-log__meta">{duration}</span>
      <span className="kivo-text-cut kivo-audit-log__meta">{lineName}</span>
      <span className="kivo-text-cut kivo-audit-log__meta">{timeLabel(time)}</span>
    </div>
  )
}
