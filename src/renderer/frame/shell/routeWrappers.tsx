// Turn the rest of a page's address into its properties.
import { Navigate, useLocation, useNavigate } from 'react-router'

import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { usePaymentsCapability } from '#renderer/data/practice/usePaymentsCapability.ts'
import { oneOf } from '#shared/values/read.ts'
import { LoadError } from '#ui/states/LoadError.tsx'

import { LINE_TABS, type PageName, type ShellProps } from './feature.ts'
import { paymentsRouteHidden } from './navRoutes.ts'
import { decoded } from './resolveNavPath.ts'
import { ShellPage } from './ShellPage.tsx'
import { ShellWaiting } from './ShellWaiting.tsx'

const { practiceScope } = kivoConfig

interface RouteProps {
  shell: ShellProps
}

/** What follows the page's own path, as it stands there, and the query. */
function useAddress(at: string) {
  // The given prefix is cut off by length without a check, so it must be the path the route is
  // mounted at. With '/lines', '/lines/ln_1/details' leaves 'ln_1/details', still encoded; callers
  // decode what they need.
  const { pathname, search } = useLocation()
  const navigate = useNavigate()
  return {
    rest: pathname.slice(at.length).replace(/^\//, ''),
    query: new URLSearchParams(search),
    search,
    open: (path: string) => void navigate(path),
    // Leaves no history entry, so Back doesn't return to an address whose request has been used
    // up.
    replace: (path: string) => void navigate(path, { replace: true }),
  }
}

export function MessagesRoute({ shell }: RouteProps) {
  const { pathname, search } = useLocation()
  const { replace } = useAddress('/messages')
  // Without its lines, the page would say that there are no texts.
  if (shell.linesStatus === 'unknown') return <LoadError what="lines" onRetry={shell.onLinesChanged} />
  // The page gets the full path with its query, not just the rest, and calls back once it has
  // acted on it, which resets the address to the plain list.
  const address = { path: pathname + search, onPathConsumed: () => replace('/messages') }
  return <ShellPage name="MessagesPage" shell={shell} address={address} />
}

export function ScheduleRoute({ shell }: RouteProps) {
  const { query } = useAddress('/schedule')
  // The router gives each navigation a new key, even to the same address, which lets a repeated
  // request be told from a mere redraw.
  const { key: visit } = useLocation()
  const openSettings = query.get('booking') === '1'
  const calendar = query.get('calendar') ?? undefined
  const openWaitlist = query.get('view') === 'waitlist'
  const appointmentId = query.get('appointment')
  // Serves as the React key, so a different value mounts the page afresh. Booking settings win
  // over the waitlist, and that over an appointment: '?booking=1&calendar=c1' gives 'booking-c1'
  // whatever else is asked.
  const request =
    (openSettings && `booking-${calendar ?? ''}`) ||
    (openWaitlist && 'waitlist') ||
    // Asked for again, it opens again.
    (appointmentId && `appointment-${visit}`) ||
    'schedule'
  return (
    <ShellPage
      key={request}
      name="SchedulePage"
      shell={shell}
      address={{
        canManage: shell.admin,
        visit,
        openSettings,
        settingsCalendar: calendar,
        openWaitlist,
        focus: appointmentId ? { appointmentId, at: query.get('at') } : undefined,
      }}
    />
  )
}

/**
 * Words that may stand where a line id otherwise does, so they are tested before the segment is
 * taken for a line.
 */
const MOVES = ['port-out', 'moved', 'fax-move'] as const
const FAX_STARTS = ['number', 'get', 'bring'] as const

export function LinesRoute({ shell }: RouteProps) {
  const { rest, query, open, replace } = useAddress('/lines')
  // 'port-out/po_1' gives the line 'port-out' and the tab 'po_1'; further segments are ignored,
  // and an empty rest gives two empty strings.
  const [line = '', tab = ''] = rest.split('/')

  const move = oneOf(MOVES, line)
  if (move) return <ShellPage name="PortOutRoute" shell={shell} address={{ kind: move, id: decoded(tab) }} />
  // Here the order is turned round: in 'ln_1/move' the id comes first. It must precede the next
  // branch, which would show the list of numbers for any address.
  if (!practiceScope && tab === 'move')
    return <ShellPage name="PortOutRoute" shell={shell} address={{ kind: 'line-move', id: decoded(line) }} />
  if (!practiceScope) {
    const address = { startTexting: query.get('texting') === '1', onStartConsumed: () => replace('/lines') }
    return <ShellPage name="NumbersPage" shell={shell} address={address} />
  }

  if (!line) {
    // An unlisted value counts as no request. Together with the id it forms the key below, so
    // another fax request starts the page anew.
    const faxStart = oneOf(FAX_STARTS, query.get('fax')) ?? undefined
    return (
      <ShellPage
        key={`${faxStart} ${query.get('id')}`}
        name="LinesPage"
        shell={shell}
        address={{
          // Encoded here and decoded again when the line's page is drawn, so an id with a slash
          // stays one segment.
          onOpen: (lineId) => open(`/lines/${encodeURIComponent(lineId)}`),
          startAdding: query.get('add') === '1',
          transferId: query.get('transfer'),
          onStartConsumed: () => replace('/lines'),
          faxStart,
          faxId: query.get('id'),
        }}
      />
    )
  }
  return (
    <ShellPage
      key={line}
      name="LinePage"
      shell={shell}
      address={{
        lineId: decoded(line),
        tab: oneOf(LINE_TABS, tab) ?? 'calls',
        // Calls is the default tab and so has no segment of its own. The line is still in its
        // encoded form and goes back in as it is; encoding it again would change the id.
        onTab: (next) => replace(next === 'calls' ? `/lines/${line}` : `/lines/${line}/${next}`),
        onBack: () => open('/lines'),
        openScreening: query.get('screening') === '1',
        onOpenScreeningConsumed: () => replace(`/lines/${line}`),
      }}
    />
  )
}

/**
 * Extract keeps only names that PageName really has, so a page renamed there drops out and its use
 * fails to compile.
 */
export type FormsPageName = Extract<
  PageName,
  | 'FormsInboxPage'
  | 'FormsSentPage'
  | 'MyFormsPage'
  | 'PacketsPage'
  | 'TemplatesPage'
  | 'AutomationsPage'
  | 'NewslettersPage'
  | 'FaxesPage'
>

export function FormsRoute({ shell, page, at }: RouteProps & { page: FormsPageName; at: string }) {
  const { rest } = useAddress(at)
  // Comes after the hook, since hooks must run in the same order on every draw.
  if (!practiceScope) return <Navigate to="/dashboard" replace />
  return <ShellPage name={page} shell={shell} address={{ subPath: rest ? decoded(rest) : undefined }} />
}

export function PaymentsRoute({ shell }: RouteProps) {
  const { rest } = useAddress('/payments')
  const { capability, loaded, failed, reload } = usePaymentsCapability(practiceScope, shell.session.practice_id)
  // The order of these checks matters: before loading ends, a capability that is merely not there
  // yet would send the person to the dashboard.
  if (!loaded) return <ShellWaiting />
  if (failed) return <LoadError what="payments" onRetry={reload} />
  // Leaving payments out of the sidebar doesn't stop a typed or linked address, so the same rule
  // is applied again here.
  if (!capability || paymentsRouteHidden(capability)) return <Navigate to="/dashboard" replace />
  return <ShellPage name="PaymentsPage" shell={shell} address={{ subPath: rest || undefined, capability }} />
}

export function ContactsRoute({ shell }: RouteProps) {
  const { rest, replace } = useAddress('/contacts')
  // Without practice scope a different page is shown, and anything after '/contacts' is ignored.
  if (!practiceScope) return <ShellPage name="LineContactsPage" shell={shell} address={{}} />
  return (
    <ShellPage
      name="ContactsPage"
      shell={shell}
      address={{ initialPhone: rest ? decoded(rest) : undefined, onPhoneConsumed: () => replace('/contacts') }}
    />
  )
}

/** Mailing lists moved under the newsletters. */
export function OldListsRedirect() {
  const { rest, search } = useAddress('/forms/lists')
  // '/forms/lists/L1?x=1' leads to '/forms/newsletters/lists/L1?x=1'. The rest is passed on
  // undecoded, and replacing the entry keeps Back from landing on the old address and being sent
  // forward again.
  return <Navigate to={`/forms/newsletters/lists${rest && `/${rest}`}${search}`} replace />
}
