/*
 * Gathers the whole of Today into one object. The rows and visits are settled first, then their
 * phones are looked up together, and the names make the context that the remaining row hooks need.
 * The lengths of all these lists become counts, which decide the state of the screen and its
 * summary. Along the way, sources that failed or are still loading are tracked, so that an empty
 * day isn't taken for a quiet one.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { useClosedLines } from '#renderer/lines/closed/useClosedLines.ts'
import { useVisitTypeOf } from '#renderer/schedule/visit/useVisitTypeOf.ts'
import { aiRowsToday, summaryParts, todayState, visitsLeftToday, weekStats } from '#renderer/today/day/dayModel.ts'
import { useTodayData } from '#renderer/today/day/useTodayData.ts'
import { showFirstRun } from '#renderer/today/firstRun/firstRunItems.ts'
import { useFirstRun } from '#renderer/today/firstRun/useFirstRun.ts'
import { useNeedYou } from '#renderer/today/needYou/useNeedYou.ts'
import { useStillOpen } from '#renderer/today/stillOpen/useStillOpen.ts'
import { refreshTodos, serverOwnsSystemRows, usePracticeTodos } from '#renderer/today/todos/usePracticeTodos.ts'
import { useLostNumbers } from '#renderer/today/useLostNumbers.ts'
import { useUnreached } from '#renderer/today/useUnreached.ts'
import { useKeysShut } from '#ui/states/keysShut.ts'
import { useOnline } from '#ui/states/useOnline.ts'
import { useNow } from '#ui/useNow.ts'

import { splitE911, splitNeedYou } from './todayRules.ts'
import { useInquiryRows } from './useInquiryRows.tsx'
import { useOpeningOffer } from './useOpeningOffer.tsx'
import { useRowNames, type RowContext } from './useRowNames.ts'
import { useTickedRows } from './useTickedRows.ts'
import { useTodayFaxes } from './useTodayFaxes.ts'
import { useUnreachedRows } from './useUnreachedRows.tsx'

/** Everything that the screen shows, gathered from its models. */
export function useToday(shell: ShellProps) {
  const { lines, linesStatus, admin, onNavigate, onOpenContact } = shell
  const now = useNow().getTime()
  const online = useOnline()
  // Read here for its flags and its refresh. The rows come from useTickedRows, which leaves out
  // those just marked done, so the counts drop at once.
  const needYou = useNeedYou()
  const { rows, commitDone } = useTickedRows()
  const data = useTodayData(lines, { forms: kivoConfig.practiceScope, now })
  const faxes = useTodayFaxes(admin, now)
  const todos = usePracticeTodos()
  const closed = useClosedLines(shell)
  // The first run is for admins in practice scope, so this replaces the shell's own admin flag
  // both here and in showFirstRun.
  const setsUp = admin && kivoConfig.practiceScope
  const firstRun = useFirstRun({ ...shell, admin: setsUp })

  const need = splitNeedYou(rows)
  // Closed lines and 911 rows are built here only while the server doesn't own them. When it does,
  // both lists are empty and the to-dos are counted instead, so the two never add up together.
  const ownRows = !serverOwnsSystemRows(todos)
  const closedRows = ownRows ? closed.rows : []
  const e911 = splitE911(ownRows ? closed.e911 : [])
  const aiRows = aiRowsToday(data.calls ?? [], now)
  const zone = usePracticeZone()
  // Collects the visits named by opt-out replies. A row without one gives an empty list, which
  // flatMap drops.
  const cancelReplies = new Set(rows.flatMap(({ optOut }) => optOut?.appointmentId ?? []))
  // A visit on a line that isn't in the person's list is a colleague's, unless they see every line.
  const ownVisits = admin ? data.visits : data.visits.filter(({ kind, lineId }) => kind !== 'booking' || !lineId)
  const visitTypeOf = useVisitTypeOf(ownVisits)
  const visits = visitsLeftToday(ownVisits, now, zone, cancelReplies, visitTypeOf)

  const stillOpen = useStillOpen(shell, now)
  const unreached = useUnreached(shell)
  // A secure row is looked up by its own phone in place of the row's. A callback adds the phone it
  // was called from, which may differ from the one to call back.
  const phones = [
    ...unreached.refused.flatMap((text) => text.phones),
    ...rows.flatMap(({ phone, secure, callback }) => [secure ? secure.phone : phone, callback?.calledFrom ?? null]),
    ...aiRows.map(({ phone }) => phone),
    ...stillOpen.rows.map(({ items: [{ phone }] }) => phone),
  ]
  const callers = (data.calls ?? []).map(({ from_number }) => from_number)
  // Needs the rows and visits above, and the context below needs the names, so this order can't be
  // turned round.
  const names = useRowNames(shell, [...phones, ...callers, ...visits.map(({ item }) => item.clientPhone)])
  const context: RowContext = { names, now, zone, onNavigate, onOpenContact }
  const opening = useOpeningOffer(context)
  const inquiries = useInquiryRows(context)
  const unreachedRows = useUnreachedRows(context, unreached)
  const lostNumbers = useLostNumbers(admin)
  // Waits until the lines are known, as a list that is still loading is empty too.
  const hasNoLine = !admin && linesStatus === 'known' && lines.length === 0

  // One crisis and one urgent 911 row make urgent 2. The other 911 rows count under needYou, along
  // with lost numbers, closed lines, faxes, openings, unreached texts and forms.
  const counts = {
    urgent: need.now.length + e911.now.length,
    needYou:
      need.spine.length +
      lostNumbers.length +
      closedRows.length +
      e911.spine.length +
      faxes.rows.length +
      opening.rows.length +
      unreachedRows.rows.length +
      inquiries.rows.length,
    todos: ownRows ? 0 : todos.items.length + todos.approved.length,
  }
  // Only failures count here, while unsure below also takes in what is loading, shut or unknown.
  // An incomplete day is therefore unsure as well.
  const incomplete = needYou.failed || faxes.failed || opening.failed || unreached.failed
  const unsure =
    incomplete ||
    needYou.shut ||
    needYou.filling ||
    faxes.loading ||
    opening.loading ||
    inquiries.loading ||
    unreached.loading ||
    todos.status === 'unknown' ||
    todos.failed
  // Without keys, what is set up already would look as if it were not.
  const keysShut = useKeysShut()
  const showsFirstRun = !keysShut && showFirstRun({ ...firstRun, admin: setsUp })
  const state = todayState({
    ...counts,
    // It adds to no count, and yet nobody has answered it.
    todos: counts.todos + stillOpen.rows.length,
    loading: needYou.loading,
    // The error would hide the offline note and the visits, so those days carry a note instead.
    failed: needYou.failed && online && visits.length + aiRows.length === 0,
    othersUnknown: unsure || firstRun.loading,
    firstRun: showsFirstRun,
  })

  // The summary gets the plain counts, without the rows still open. So mayReassure looks at those
  // and at the to-do items itself, and also needs a day that is neither unsure nor without a line.
  // Offline before anything has loaded, asOf falls back to the current time.
  return {
    state,
    counts,
    /** No caller is shown to this person, so an empty day doesn't mean that nobody waits. */
    hasNoLine,
    incomplete,
    filling: needYou.filling,
    /** When the day was last current, while the computer is offline. */
    asOf: online ? null : (data.loadedAt ?? now),
    summary: summaryParts({
      ...counts,
      visitsLeft: visits.length,
      aiToday: aiRows.length,
      mayReassure: !unsure && !hasNoLine && todos.items.length + stillOpen.rows.length === 0,
    }),
    context,
    need,
    commitDone,
    e911,
    closed,
    closedRows,
    faxes,
    opening,
    inquiries,
    unreached: unreachedRows,
    lostNumbers,
    stillOpen,
    aiRows,
    visits,
    data,
    week: weekStats(data.calls, data.forms, now),
    todos,
    firstRun: showsFirstRun ? firstRun : null,
    // Starts the reloads side by side and waits for none, so a caller can't tell from this when
    // the day is fresh.
    refresh: () => {
      void needYou.refresh()
      data.refresh()
      void refreshTodos()
      void faxes.reload()
      void opening.reload()
    },
  }
}

/**
 * Follows from what the hook returns, so a field added or dropped there changes this type too.
 */
export type Today = ReturnType<typeof useToday>
