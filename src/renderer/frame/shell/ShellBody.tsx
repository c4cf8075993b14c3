/*
 * Lays out the signed-in window and holds what is open above the page: the contact drawer and the
 * search. Navigation asked for elsewhere comes in through navRequests, is resolved to a route or a
 * phone number, and ends in open or in the drawer; the sidebar calls open directly. The lock epoch
 * runs through all of it: main and the layer above the page are keyed by it, and contact and
 * search count as open only in the epoch that opened them. Focus is moved to main by hand wherever
 * the focused element would vanish.
 */
import './shell.css'
import { Fragment, Suspense, useEffect, useEffectEvent, useRef, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'

import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useFeeds } from '#renderer/data/practice/useFeeds.ts'
import { ApprovalBanner } from '#renderer/frame/link/ApprovalBanner.tsx'
import { useSessionExpiryWarning } from '#renderer/frame/lock/useSessionExpiryWarning.ts'
import { KeyBackupPrompt } from '#renderer/frame/recovery/KeyBackupPrompt.tsx'
import { OlderKeysNotice } from '#renderer/frame/recovery/OlderKeysNotice.tsx'
import { searchSources } from '#renderer/frame/routes.tsx'
import { KeysShutBanner } from '#renderer/frame/unlock/KeysShutBanner.tsx'
import { NewPasswordBanner } from '#renderer/frame/unlock/NewPasswordBanner.tsx'
import { groupTotal } from '#ui/nav/navCounts.ts'
import { OfflineBanner } from '#ui/states/OfflineBanner.tsx'

import { ContactDrawer } from './ContactDrawer.tsx'
import type { ShellProps } from './feature.ts'
import { openDialer } from './navigation.ts'
import { navRequests } from './navRequests.ts'
import { routeForPath, visibleRoutes } from './navRoutes.ts'
import { badgeCounts, useHiddenRoutes, useShownSigns } from './NavSignsProvider.tsx'
import { PageGuard } from './PageGuard.tsx'
import { Part } from './Part.tsx'
import { PartGuard } from './PartGuard.tsx'
import { resolveNavPath } from './resolveNavPath.ts'
import { ShellHeader } from './ShellHeader.tsx'
import { ShellRoutes } from './ShellRoutes.tsx'
import { ShellWaiting } from './ShellWaiting.tsx'
import { Sidebar, type SidebarProps } from './Sidebar.tsx'
import { useCollapsed } from './useCollapsed.ts'
import { useLoadAhead } from './useLoadAhead.ts'
import { useShellKeys } from './useShellKeys.ts'

const { practiceScope } = kivoConfig

export interface ShellBodyProps {
  shell: ShellProps
  /**
   * A different epoch mounts the page and the layer above it anew, and makes whatever was opened
   * under the old one count as closed.
   */
  lock: { locked: boolean; epoch: number }
  onLogout: () => void
  onSessionCheck: () => void
}

/**
 * Draws its caller again whenever the signs change, so it is called only from the two small
 * components below and not from ShellBody.
 */
const useShownRoutes = (admin: boolean, userKey: string) =>
  visibleRoutes(admin, practiceScope, useHiddenRoutes(useShownSigns(), userKey))

/** Apart from the rest of the shell: with each new count, that would draw the whole page again. */
function SidebarWithSigns({ admin, ...rest }: Omit<SidebarProps, 'routes' | 'counts' | 'dots'> & { admin: boolean }) {
  const signs = useShownSigns()
  const routes = useShownRoutes(admin, rest.userKey)
  // Reduced to one value before the effect, so the desktop is told only when the total changes,
  // not on each new set of signs.
  const badge = groupTotal(badgeCounts(signs))
  useEffect(() => {
    window.kivo.computerPrefs.setBadge(badge).catch(() => {
      // Not every desktop has badges.
    })
  }, [badge])
  return (
    <PartGuard label="The sidebar">
      <Sidebar {...rest} routes={routes} counts={signs.counts} dots={signs.dots} />
    </PartGuard>
  )
}

/**
 * A component of its own, so that the signs are followed only while the search is open. The props
 * object is new on each draw, so the memo of Part doesn't hold back new routes.
 */
function SearchInRoutes({ shell, userKey, onClose }: { shell: ShellProps; userKey: string; onClose: () => void }) {
  const routes = useShownRoutes(shell.admin, userKey)
  return <Part name="SearchPalette" props={{ ...shell, routes, sources: searchSources, onClose }} />
}

/** The frame around every page: sidebar, header, banners, and what any page can raise above itself. */
export function ShellBody({ shell, lock, onLogout, onSessionCheck }: ShellBodyProps) {
  const { session, admin, lines, practiceName } = shell
  const { pathname } = useLocation()
  const navigate = useNavigate()
  // Both halves are needed: the same person in two practices has separate folded groups and hidden
  // pages.
  const userKey = `${session.practice_id}:${session.user_email}`
  const [collapsed, toggleCollapsed] = useCollapsed()
  const { isCutOff } = useFeeds()
  // Both remember the lock epoch in which they opened, so that a lock closes them.
  const [contact, setContact] = useState<{ phone: string; epoch: number } | null>(null)
  // Opened in epoch 3, the search is drawn while the epoch is 3; once it is 4 the stored 3 no
  // longer matches and the search is gone, without anybody resetting it.
  const [searchEpoch, setSearchEpoch] = useState<number | null>(null)
  const main = useRef<HTMLElement>(null)

  useSessionExpiryWarning(session.session_expires_at, lock.locked)
  useLoadAhead()

  const active = routeForPath(pathname)

  // The drawer lies above the page, so it is closed first; otherwise it would cover the page that
  // was just asked for.
  function open(path: string) {
    setContact(null)
    void navigate(path)
  }

  const go = useEffectEvent((path: string) => {
    // A path can stand for a page or for a phone number. With practiceScope a number opens the
    // contact's own page, encoded because its plus sign has to arrive as %2B; without it the
    // number goes to the drawer, stamped with the current epoch.
    const target = resolveNavPath(path)
    if (target.kind === 'route') {
      if (target.path.startsWith('/messages/')) tellPages('kivo:messages-asked', target.path)
      open(target.path)
    } else if (practiceScope) open(`/contacts/${encodeURIComponent(target.phone)}`)
    else setContact({ phone: target.phone, epoch: lock.epoch })
  })
  // Registers once per mount and hands what serve returns to React as the cleanup. The empty list
  // is enough because go is an effect event: it reads the newest lock epoch even though this
  // effect never runs again.
  useEffect(() => navRequests.serve((path) => go(path)), [])

  // Toggles by comparing epochs, not by testing for null. A 1 left over from before a lock differs
  // from the current 2, so the first press opens the search instead of merely clearing the old
  // value.
  const search = () => setSearchEpoch((before) => (before === lock.epoch ? null : lock.epoch))
  // Switched off while locked, so that the shortcuts open nothing behind the lock screen. The
  // result names the keys that the header shows.
  const keys = useShellKeys({ off: lock.locked, search, call: () => openDialer() })

  // The lock screen took the focus with it.
  useEffect(() => {
    // main is keyed by the epoch, so by the time this runs the ref holds the new element. An epoch
    // of 0 means nothing has been locked yet, and the first draw leaves the focus alone.
    if (!lock.locked && lock.epoch > 0) main.current?.focus()
  }, [lock.locked, lock.epoch])

  // A link inside a page goes away with that page, and would take the focus with it.
  const shownPath = useRef(pathname)
  // It also runs when only the lock changes, so the path last seen is kept in a ref to tell a real
  // move from a lock or unlock.
  useEffect(() => {
    const moved = shownPath.current !== pathname
    // Stored even while locked; otherwise the unlock would later count as a move.
    shownPath.current = pathname
    // The browser falls back to the body when the focused element is removed. If anything else has
    // the focus, such as a field that the new page focused itself, it keeps it.
    if (moved && !lock.locked && document.activeElement === document.body) main.current?.focus()
  }, [pathname, lock.locked])

  // Sidebar, header and banners carry no epoch key and stay mounted through a lock. PageGuard is
  // keyed by the route's id and not by the path, so two addresses of the same route share one
  // guard and the page between them isn't mounted again.
  return (
    <div className="kivo-shell">
      <a
        className="kivo-shell__skip"
        href="#main"
        onClick={(event) => {
          // Keeps #main out of the address; the focus is moved by script instead, which the
          // tabIndex of -1 on main allows.
          event.preventDefault()
          main.current?.focus()
        }}
      >
        Skip to the page
      </a>
      <SidebarWithSigns
        admin={admin}
        activeId={active.id}
        collapsed={collapsed}
        onToggleCollapsed={toggleCollapsed}
        onNavigate={(route) => {
          open(route.path)
          // The keyboard goes on in the page, not through the rest of the sidebar.
          main.current?.focus()
        }}
        userName={session.user_name || session.user_email || 'Account'}
        practiceName={practiceName}
        role={session.practice_role}
        hasLine={lines.length > 0}
        onSignOut={onLogout}
        userKey={userKey}
      />
      <div className="kivo-shell__column">
        <ShellHeader keys={keys} onSearch={search} onCall={() => openDialer()} />
        <div className="kivo-shell__banners">
          <OfflineBanner isCutOff={isCutOff} />
          <KeysShutBanner />
          <OlderKeysNotice />
          <PartGuard label="The approval notice">
            <ApprovalBanner />
          </PartGuard>
          <PartGuard label="The password notice">
            <NewPasswordBanner onRecoveryNeeded={onSessionCheck} />
          </PartGuard>
          <Part name="IncidentBanner" props={shell} />
          <Part name="ShellNotices" props={shell} />
          <Part name="UpdateBanner" props={shell} />
        </div>
        <main key={lock.epoch} ref={main} className="kivo-shell__main" tabIndex={-1}>
          {shell.linesStatus === 'loading' ? (
            <ShellWaiting />
          ) : (
            // Outside the guard, which is new with every page: so the page before stays until the next one has loaded.
            <Suspense fallback={<ShellWaiting />}>
              <PageGuard key={active.id} path={pathname}>
                <ShellRoutes shell={shell} onLogout={onLogout} />
              </PageGuard>
            </Suspense>
          )}
        </main>
      </div>
      {/* A lock closes what is open above the page. */}
      <Fragment key={lock.epoch}>
        {!lock.locked && <Part name="ClosedLineReminder" props={shell} />}
        <Part name="CallOverlay" props={shell} />
        {searchEpoch === lock.epoch && (
          <SearchInRoutes shell={shell} userKey={userKey} onClose={() => setSearchEpoch(null)} />
        )}
        {practiceScope && <Part name="SendFaxHost" props={shell} />}
        <PartGuard label="The key backup reminder">{!lock.locked && <KeyBackupPrompt />}</PartGuard>
        {!practiceScope && (
          <PartGuard label="The contact panel">
            <ContactDrawer
              phone={contact?.epoch === lock.epoch ? contact.phone : null}
              shell={shell}
              onClose={() => setContact(null)}
            />
          </PartGuard>
        )}
      </Fragment>
    </div>
  )
}
