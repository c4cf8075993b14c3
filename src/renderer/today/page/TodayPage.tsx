/*
 * Lays out the Today page from the single result of useToday. The day's state decides what Body
 * shows and whether the sections around it appear, which mostly wait until the day has loaded.
 * Sections that could each show a filled button are told when another one already has it, so that
 * only one stands out.
 */
import './today.css'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useLineAdmins } from '#renderer/data/practice/useLineAdmins.ts'
import { FaxHint } from '#renderer/fax/numbers/FaxHint.tsx'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import { EmailPaused } from '#renderer/practice/reminders/NotWorking.tsx'
import { FirstRunList } from '#renderer/today/firstRun/FirstRunList.tsx'
import { StillOpenCard } from '#renderer/today/stillOpen/StillOpenCard.tsx'
import { PracticeTodosGroup } from '#renderer/today/todos/PracticeTodosGroup.tsx'
import { formatDate } from '#shared/time/day.ts'
import { Banner } from '#ui/Banner.tsx'
import { PhoneIcon } from '#ui/icons/icons.ts'
import { MomentState } from '#ui/moments/MomentState.tsx'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { Page } from '#ui/page/Page.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { Toolbar } from '#ui/page/Toolbar.tsx'
import { SpineDoneProvider } from '#ui/spine/SpineDoneProvider.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { noLineCopy } from '#ui/states/noLineCopy.ts'
import { loadErrorCopy } from '#ui/states/stateCopy.ts'

import { DaySpine } from './DaySpine.tsx'
import { NowBlock } from './NowBlock.tsx'
import { LinesSection, WeekFigures } from './sideSections.tsx'
import { Summary } from './Summary.tsx'
import { TODAY_COPY } from './todayCopy.ts'
import { asOfLabel } from './todayRules.ts'
import { useToday, type Today } from './useToday.ts'

/** Says why the day may not be the whole truth. */
function Caveat({ today: { incomplete, filling, todos, refresh, asOf, context } }: { today: Today }) {
  // Stale data outranks the other warnings, so the offline banner stands alone even if something
  // is incomplete or the to-dos failed.
  if (asOf)
    return (
      <Banner tone="neutral" title={TODAY_COPY.offlineTitle} action="Retry" onAction={refresh}>
        {TODAY_COPY.offlineText(asOfLabel(asOf, context.now))}
      </Banner>
    )
  // That calls and texts are still filling in is mentioned only when nothing has failed.
  if (!incomplete && !todos.failed)
    return filling && <Banner tone="neutral">{loadErrorCopy('calls and texts').filling}</Banner>
  // If both are true, the incomplete day is named and the failed to-dos are not. The retry is the
  // same refresh either way.
  return (
    <Banner title={TODAY_COPY.incompleteTitle} action={TODAY_COPY.retry} onAction={refresh}>
      {incomplete ? TODAY_COPY.incompleteText : TODAY_COPY.todosFailed}
    </Banner>
  )
}

function WithoutLine() {
  // Asks for the wording for somebody who isn't an admin and passes the names of those who are.
  const { title, advice } = noLineCopy({ admin: false, adminNames: useLineAdmins(true) })
  return <EmptyState icon={<PhoneIcon size={22} />} title={title} text={advice} />
}

/**
 * Covers the four states of the day without a default, so a new state needs a case here or nothing
 * is drawn for it.
 */
function Body({ today }: { today: Today }) {
  switch (today.state) {
    case 'loading':
      return <SkeletonList label={TODAY_COPY.loading} />
    case 'error':
      return <LoadError what="day" title={TODAY_COPY.errorTitle} text={TODAY_COPY.errorText} onRetry={today.refresh} />
    case 'caught-up':
      // Being caught up doesn't mean an empty day: visits or AI rows may remain, and then the
      // spine follows the message. It is also drawn when visits failed to load, because the note
      // with the retry link is part of it.
      return (
        <>
          {today.hasNoLine ? (
            <WithoutLine />
          ) : (
            <MomentState name="all-caught-up" title={TODAY_COPY.caughtUpTitle} text={TODAY_COPY.caughtUpText} />
          )}
          {(today.visits.length + today.aiRows.length > 0 || today.data.visitsFailed) && <DaySpine today={today} />}
        </>
      )
    case 'day':
      return <DaySpine today={today} />
  }
}

export function TodayPage(shell: PageProps<'TodayPage'>) {
  const { session, admin, lines, onNavigate } = shell
  // The only place here that loads the day. The parts below receive slices of this result.
  const today = useToday(shell)
  const { state, context, counts, closed, faxes } = today
  // False for an error as well as for loading. The first group of to-dos tests only for loading,
  // so it still shows when the day itself failed.
  const loaded = state === 'day' || state === 'caught-up'
  // The same props serve both to-do groups, which differ only in `later`: one stands above the day
  // and one below it.
  const todosGroup = { todos: today.todos, admin, onNavigate, reopenLine: closed.reopen }
  // A reminder takes the filled button from both the Now block and the first-run list. The list
  // also gives way when anything is urgent, so the order is reminder, Now block, list.
  const reminderShown = closed.reminder !== null

  // The two dialogs stand outside Body, although their rows are drawn in the spine, so an open
  // dialog isn't unmounted when the day's state changes and Body swaps its content.
  return (
    <SpineDoneProvider>
      <Page header={<Toolbar title={TODAY_COPY.title} subtitle={formatDate(context.now, 'longWeekdayMonthDay')} />}>
        <div className="kivo-today">
          <div className="kivo-today__columns">
            <div className="kivo-today__main">
              {loaded && today.summary.length > 0 && <Summary parts={today.summary} />}
              {loaded && <Caveat today={today} />}
              {/* The list of a new practice says it, too. */}
              {kivoConfig.practiceScope && loaded && admin && !today.firstRun && <EmailPaused />}
              {state !== 'loading' && <PracticeTodosGroup later={false} {...todosGroup} />}
              <Body today={today} />
              {loaded && <StillOpenCard {...today.stillOpen} context={context} />}
              {loaded && <PracticeTodosGroup later {...todosGroup} />}
              {today.firstRun && (
                <FirstRunList {...shell} state={today.firstRun} filledTaken={reminderShown || counts.urgent > 0} />
              )}
            </div>
            {loaded && (
              <aside className="kivo-today__side" aria-label="Now, this week and lines">
                {counts.urgent > 0 && (
                  <NowBlock
                    crises={today.need.now}
                    e911={today.e911.now}
                    context={context}
                    filledTaken={reminderShown}
                  />
                )}
                {kivoConfig.practiceScope && (
                  <FaxHint session={session} admin={admin} place="today" onSetUp={() => onNavigate('/lines?fax=get')} />
                )}
                <WeekFigures week={today.week} faxesIn={faxes.receivedThisWeek} />
                <LinesSection lines={lines} now={context.now} faxNumbers={faxes.numbers} onNavigate={onNavigate} />
              </aside>
            )}
          </div>
        </div>
      </Page>
      {today.opening.dialog}
      {today.unreached.dialog}
    </SpineDoneProvider>
  )
}
