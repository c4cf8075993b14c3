/*
 * Maps each address to a page or a redirect. Pages that need nothing from their address are drawn
 * through ShellPage directly; the others go through a wrapper component that gets the shell. Where
 * practiceScope or the admin flag rules a page out, its address leads to the dashboard, so a typed
 * or remembered link still ends on a page.
 */
import { Navigate, Route, Routes } from 'react-router'

import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { sections } from '#renderer/frame/routes.tsx'

import { CallsRoute } from './CallsRoute.tsx'
import type { PageName, ShellProps } from './feature.ts'
import type { RoutePath } from './navRoutes.ts'
import {
  ContactsRoute,
  FormsRoute,
  LinesRoute,
  MessagesRoute,
  OldListsRedirect,
  PaymentsRoute,
  ScheduleRoute,
  type FormsPageName,
} from './routeWrappers.tsx'
import { ShellPage } from './ShellPage.tsx'

const { practiceScope } = kivoConfig

/**
 * The key type is drawn from RoutePath, so a new path under /forms/ fails to compile until it has
 * a page here. Each entry becomes a route with a wildcard: "/forms/sent" also takes
 * "/forms/sent/abc", and FormsRoute gets the bare path as "at".
 */
const FORMS_PAGES: Record<Extract<RoutePath, `/forms/${string}` | '/faxes'>, FormsPageName> = {
  '/forms/inbox': 'FormsInboxPage',
  '/forms/sent': 'FormsSentPage',
  '/forms/my-forms': 'MyFormsPage',
  '/forms/packets': 'PacketsPage',
  '/forms/templates': 'TemplatesPage',
  '/forms/automations': 'AutomationsPage',
  '/forms/newsletters': 'NewslettersPage',
  '/faxes': 'FaxesPage',
}

/**
 * Pages whose address adds nothing, so that an empty object is a complete address for them.
 */
type PlainPageName = Extract<
  PageName,
  'TodayPage' | 'TeamChatPage' | 'TeamMessagesPage' | 'ChatbotPage' | 'AuditLogPage' | 'HelpPage'
>

export interface ShellRoutesProps {
  shell: ShellProps
  onLogout: () => void
}

/** Which page each address shows. */
export function ShellRoutes({ shell, onLogout }: ShellRoutesProps) {
  const page = (name: PlainPageName) => <ShellPage name={name} shell={shell} address={{}} />
  // Replaces the history entry; otherwise Back would return to the old address, which would send
  // the person forward again.
  const to = (path: string) => <Navigate to={path} replace />
  // React Router picks the most specific match and not the first, so the order here doesn't
  // matter. "/forms" has no wildcard: an unknown "/forms/abc" falls through to the last route and
  // ends on the dashboard.
  return (
    <Routes>
      {/* Where every start begins: a redirect would keep the first page waiting. */}
      <Route index element={page('TodayPage')} />
      <Route path="/dashboard" element={page('TodayPage')} />
      <Route path="/schedule" element={<ScheduleRoute shell={shell} />} />
      <Route path="/payments/*" element={practiceScope ? <PaymentsRoute shell={shell} /> : to('/dashboard')} />
      <Route path="/calls" element={<CallsRoute shell={shell} />} />
      <Route path="/voicemail" element={to('/calls?tab=voicemail')} />
      <Route path="/messages/*" element={<MessagesRoute shell={shell} />} />
      <Route path="/lines/*" element={<LinesRoute shell={shell} />} />
      <Route path="/contacts/*" element={<ContactsRoute shell={shell} />} />
      <Route path="/team-chat" element={page(practiceScope ? 'TeamChatPage' : 'TeamMessagesPage')} />
      {Object.entries(FORMS_PAGES).map(([path, name]) => (
        <Route key={path} path={`${path}/*`} element={<FormsRoute page={name} at={path} shell={shell} />} />
      ))}
      <Route path="/forms" element={to('/forms/inbox')} />
      <Route path="/forms/faxes/*" element={to('/faxes')} />
      <Route path="/forms/lists/*" element={<OldListsRedirect />} />
      <Route path="/website-chat" element={page('ChatbotPage')} />
      <Route path="/activity" element={shell.admin ? page('AuditLogPage') : to('/dashboard')} />
      <Route path="/help" element={page('HelpPage')} />
      <Route
        path="/settings"
        element={
          practiceScope ? (
            <ShellPage name="SettingsShell" shell={shell} address={{ sections }} />
          ) : (
            <ShellPage name="SettingsPage" shell={shell} address={{ onLogout }} />
          )
        }
      />
      <Route path="*" element={to('/dashboard')} />
    </Routes>
  )
}
