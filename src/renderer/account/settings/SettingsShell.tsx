/*
 * Shows one settings section beside the navigation column. The chosen key comes from the address
 * or a press, shownSection checks it against the practice's flags, and the result picks the
 * component, the eyebrow, the focus handling and the life of the Saved chip. While the flag that a
 * chosen key depends on is unknown, the result is null and a skeleton or a load error takes the
 * section's place. Sections get open to move to another one, and reach the chip through
 * SavedContext.
 */
import './settings.css'
import { startTransition, Suspense, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useLocation } from 'react-router'

import { payoutRoleOf, usePaymentsCapability } from '#renderer/data/practice/usePaymentsCapability.ts'
import { useSettingsSnapshot } from '#renderer/data/practice/useSettingsSnapshot.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import { PageGuard } from '#renderer/frame/shell/PageGuard.tsx'
import { CheckIcon } from '#ui/icons/icons.ts'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { SectionMarker } from '#ui/spine/SectionMarker.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'

import { itemOf, PHONE_LINES, sectionForTab, settingsPath, shownSection, visibleItems } from './settingsCatalogue.ts'
import { eyebrowShown, spineNav } from './settingsSpine.ts'
import { SettingsSpineNav } from './SettingsSpineNav.tsx'
import { SavedContext } from './useSaved.ts'

const SAVED_MS = 4000

export function SettingsShell({ sections, ...shell }: PageProps<'SettingsShell'>) {
  const [search, setSearch] = useState('')
  const { key: chosen, focusWord, choose } = useChosenSection()
  const snapshot = useSettingsSnapshot()
  const messaging = useLoad({
    key: ['account', 'messagingOn'],
    load: async () => (await window.kivo.messaging.get()) !== null,
  })
  const payments = usePaymentsCapability(true, shell.session.practice_id)
  // Email and payments are undefined until read, which holds their sections back; messaging counts
  // as on until its answer comes. Payments whose read failed count as unknown, not as off.
  const flags = {
    admin: shell.admin,
    email: snapshot.data?.flags.email_enabled,
    messaging: messaging.data ?? true,
    payments: payments.loaded && !payments.failed ? payoutRoleOf(payments.capability) !== null : undefined,
  }
  const current = shownSection(chosen, flags)
  const item = itemOf(current)
  const Section = item?.section && sections[item.section]
  const eyebrow = item && eyebrowShown(item.key, item.label)
  const saved = useSavedChip(current)
  const body = useSectionFocus(current)

  // In a transition, the open section stays until the next one's code has loaded.
  const open = (key: string) =>
    key === PHONE_LINES ? shell.onNavigate(settingsPath(key)) : startTransition(() => choose(key))

  function content() {
    if (Section) return <Section {...shell} focusWord={focusWord} onOpenSection={open} />
    // Reached while the deciding flag is unknown. The retry must reload the read behind that flag:
    // payments for the payments item, else the snapshot, which holds the e-mail flag.
    const unread = itemOf(chosen)?.needs === 'payments' ? payments : snapshot
    return unread.failed ? <LoadError what="settings" onRetry={unread.reload} /> : <SkeletonList rows={3} />
  }

  return (
    <div className="kivo-settings">
      <div className="kivo-settings--spine">
        <SettingsSpineNav
          groups={spineNav(visibleItems(flags, search))}
          current={current}
          search={search}
          onSearch={setSearch}
          onOpen={open}
        />
        <Suspense>
          <div ref={body} key={current} className="kivo-settings__body" tabIndex={-1}>
            {eyebrow && (
              <div className="kivo-sset__eyebrow">
                <SectionMarker variant="eyebrow">{eyebrow}</SectionMarker>
              </div>
            )}
            <SavedContext value={saved.show}>
              <PageGuard>{content()}</PageGuard>
            </SavedContext>
          </div>
        </Suspense>
      </div>
      <div role="status">
        {saved.shown && (
          <span className="kivo-settings__saved">
            <CheckIcon size={14} />
            Saved
          </span>
        )}
      </div>
    </div>
  )
}

/** Every navigation to the settings applies its tab, even to the same address; a choice made here leaves the address alone. */
function useChosenSection() {
  const location = useLocation()
  const fromAddress = (otherwise: string) => {
    // An unknown tab, or phone-lines, which has no section, falls back to profile on the first
    // render and later to the key already chosen.
    const query = new URLSearchParams(location.search)
    const key = sectionForTab(query.get('tab'))
    return { location, key: key === null || key === PHONE_LINES ? otherwise : key, focusWord: query.get('focus') }
  }
  const [chosen, setChosen] = useState(() => fromAddress('profile'))
  // The router makes a new location object for each navigation, so comparing objects catches a
  // repeated address too. Setting state during render makes React render again at once, and the
  // stored location then matches, which ends it.
  if (chosen.location !== location) setChosen(fromAddress(chosen.key))
  return { ...chosen, choose: (key: string) => setChosen({ location, key, focusWord: null }) }
}

/** A link from one section to another goes away with its own. The keyboard then goes on in the section that it opened. */
function useSectionFocus(section: string | null) {
  const body = useRef<HTMLDivElement>(null)
  const shown = useRef(section)
  useLayoutEffect(() => {
    // The body div is keyed by section, so a focused link inside the old one is removed and focus
    // falls to document.body. A button in the navigation keeps its focus, and the first render
    // moves none, since shown starts as the section.
    if (shown.current !== section && document.activeElement === document.body) body.current?.focus()
    shown.current = section
  }, [section])
  return body
}

function useSavedChip(section: string | null) {
  const [save, setSave] = useState<object | null>(null)
  const [shownFor, setShownFor] = useState(section)
  if (shownFor !== section) {
    setShownFor(section)
    setSave(null)
  }
  useEffect(() => {
    // Each save stores a new object, so this effect restarts the timer: saves at 0 s and 3 s keep
    // the chip until 7 s.
    if (!save) return
    const timer = setTimeout(() => setSave(null), SAVED_MS)
    return () => clearTimeout(timer)
  }, [save])
  // Kept in state so that the function stays the same one and the readers of SavedContext don't
  // re-render because of it.
  const [show] = useState(() => () => setSave({}))
  return { shown: save !== null, show }
}
