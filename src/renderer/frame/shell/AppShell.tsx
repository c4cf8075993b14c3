/*
 * Holds the signed-in session and puts the working frame and the lock screen side by side. The
 * session and the lines are gathered into one shell object that is passed down to the pages. The
 * lock decides whether the frame is mounted, mounted but inert, or open, while a closed practice
 * gets a screen of its own in place of the pages. Session renewals are merged in place as long as
 * the same person is signed in; for anyone else the start-up check runs again.
 */
import { replaceEqualDeep } from '@tanstack/react-query'
import { useEffectEvent, useLayoutEffect, useMemo, useState } from 'react'

import { usePageEvent } from '#renderer/data/kept/pageEvents.ts'
import { useInputWatch } from '#renderer/data/kept/presence.ts'
import { sameSession } from '#renderer/data/kept/resets.ts'
import { NeedSourcesContext } from '#renderer/data/needs/removable.ts'
import { useLiveRefresh } from '#renderer/data/reading/useLiveRefresh.ts'
import { LockScreen } from '#renderer/frame/lock/LockScreen.tsx'
import { setPracticeContext } from '#renderer/frame/practice/practiceContext.ts'
import { needSources } from '#renderer/frame/routes.tsx'
import type { SessionContext } from '#shared/account/session.ts'
import { currentLines, type KnownLine } from '#shared/lines/lines.ts'
import { isAdmin, isOwner } from '#shared/team/roles.ts'
import { OverlayHost } from '#ui/theme/OverlayHost.tsx'

import type { ShellProps } from './feature.ts'
import { setLockCovers } from './lockCover.ts'
import { navigateTo } from './navigation.ts'
import { Part } from './Part.tsx'
import { ShellBody } from './ShellBody.tsx'
import { ShellProviders } from './ShellProviders.tsx'
import { useCloseStatus } from './useCloseStatus.ts'
import { useSessionLock } from './useSessionLock.ts'
import { useShellLines } from './useShellLines.ts'

export interface AppShellProps {
  session: SessionContext
  storedLines?: KnownLine[] | undefined
  onLogout: () => void
  /** Runs the start-up check again. */
  onSessionCheck: () => void
}

/** What a signed-in person works in, and the lock above it. */
export function AppShell({ session: given, storedLines, onLogout, onSessionCheck }: AppShellProps) {
  // The prop counts at mount only. Later sessions come from refresh or from the lock screen.
  const [session, setSession] = useState(given)
  const { known, status, reload } = useShellLines(storedLines)
  const lines = useMemo(() => currentLines(known), [known])
  // Another person signed in on the lock screen: nothing that is still mounted may carry over to them.
  const [isSamePerson] = useState(sameSession)
  // Asks whether it is still the same person after the answer has arrived, since that can change
  // during the wait. An equal session keeps its old object, so nothing is drawn again, and an
  // empty answer changes nothing.
  const refresh = () =>
    window.kivo.auth.getSession().then(
      (fresh) => fresh && isSamePerson() && setSession((shown) => replaceEqualDeep(shown, fresh)),
      () => {
        // The previous session is still valid.
      },
    )
  // With the old end of a renewed sign-in, the shell would lock again at once.
  const lock = useSessionLock({
    beforeOpening: () => {
      const { session_expires_at: end } = session
      // An end that has passed gives a promise to wait for. A session without an end, or with time
      // left, gives null.
      return end !== null && end <= Date.now() ? refresh() : null
    },
    onKeysShut: onSessionCheck,
  })
  useInputWatch()
  const closure = useCloseStatus().data
  const practiceId = session.practice_id
  const practiceName = session.practice_display_name || session.practice_name

  usePageEvent('kivo:terms-accepted', () => void reload())
  // Runs before paint. The cleanup takes the cover back if the shell is unmounted while locked;
  // otherwise it would stay set for whatever comes next.
  useLayoutEffect(() => {
    setLockCovers(lock.locked)
    return () => setLockCovers(false)
  }, [lock.locked])
  // Lets the effect below call the latest callback without running again whenever the parent
  // passes a new one.
  const startOver = useEffectEvent(onSessionCheck)
  // The renewed sign-in may be for another practice.
  usePageEvent('kivo-session-refresh', () => (isSamePerson() ? void refresh() : onSessionCheck()))
  // A colleague may have changed this person's role.
  useLiveRefresh(() => (isSamePerson() ? refresh() : undefined), { pollMs: false })
  useLayoutEffect(() => {
    // Waits for the unlock, because starting over under the lock would come too early.
    if (!lock.locked && !isSamePerson()) startOver()
  }, [lock.locked, isSamePerson])
  // Before the first paint, so that no page shows the previous practice's name.
  useLayoutEffect(() => setPracticeContext(practiceId, practiceName), [practiceId, practiceName])

  const shell: ShellProps = {
    session,
    admin: isAdmin(session),
    owner: isOwner(session),
    lines,
    knownLines: known,
    linesStatus: status,
    practiceName,
    onLinesChanged: reload,
    onNavigate: navigateTo,
    // The plus sign has to be escaped within a path: +15551234567 becomes /contact/%2B15551234567.
    onOpenContact: (phone) => navigateTo(`/contact/${encodeURIComponent(phone)}`),
  }

  // Erasing unmounts the frame and so drops the state held in it, while covering leaves it mounted
  // but inert. The lock screen is a sibling, so it outlives both.
  return (
    <>
      {!lock.erased && (
        <NeedSourcesContext value={needSources}>
          <OverlayHost inert={lock.covered}>
            {closure?.status === 'closed' ? (
              <Part name="ClosedPracticeScreen" props={{ practiceName, request: closure, onSignOut: onLogout }} />
            ) : (
              <ShellProviders shell={shell}>
                <ShellBody shell={shell} lock={lock} onLogout={onLogout} onSessionCheck={onSessionCheck} />
              </ShellProviders>
            )}
          </OverlayHost>
        </NeedSourcesContext>
      )}
      {lock.locked && (
        <LockScreen
          userEmail={session.user_email}
          keepDrafts={lock.reason === 'session_ended'}
          onUnlock={(fresh) => {
            // A session that the unlock brings along is set before the lock opens, so the frame
            // isn't uncovered with the old one.
            if (fresh) setSession(fresh)
            lock.open()
          }}
          onSignOut={onLogout}
        />
      )}
    </>
  )
}
