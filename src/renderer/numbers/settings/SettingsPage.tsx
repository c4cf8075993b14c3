/*
 * Shows the settings as a row of tabs, with the active one taken from the address or from a click.
 * The tabs on offer depend on whether the person is an admin, and a request for one that isn't on
 * offer falls back to the first. A panel is built when its tab is first shown and from then on
 * only hidden, so half-typed forms survive a switch. Signing out sits below the panels.
 */
import './settingsPage.css'
import { Button } from 'antd'
import { useId, useState, type ReactNode } from 'react'
import { useLocation } from 'react-router'

import type { PageProps } from '#renderer/frame/shell/feature.ts'
import {
  AiIcon,
  BuildingIcon,
  LogOutIcon,
  MessageIcon,
  MonitorIcon,
  PaletteIcon,
  PersonIcon,
  ShieldIcon,
  SpeakerIcon,
  TeamIcon,
  type KivoIcon,
} from '#ui/icons/icons.ts'
import { TabBar } from '#ui/TabBar.tsx'

import { AiKnowledgeTab } from './AiKnowledgeTab.tsx'
import { AudioSettings } from './AudioSettings.tsx'
import { BrandTab } from './BrandTab.tsx'
import { BusinessTab } from './BusinessTab.tsx'
import { ProfileTab } from './ProfileTab.tsx'
import { QuickRepliesTab } from './QuickRepliesTab.tsx'
import { SecurityTab } from './SecurityTab.tsx'
import { SystemTab } from './SystemTab.tsx'
import { TeamTab } from './TeamTab.tsx'

interface Tab {
  key: string
  label: string
  icon: KivoIcon
  /**
   * A function, so that nothing of a tab is created or loaded before the tab is first shown.
   */
  content: () => ReactNode
  adminsOnly?: true
  /** Has columns. */
  wide?: true
}

/**
 * Builds the tabs in the order in which they are shown. Account comes first and is open to
 * everyone, which makes it the fallback for a tab that can't be shown.
 */
const tabsFor = ({ session, admin }: PageProps<'SettingsPage'>): Tab[] => {
  const tabs: Tab[] = [
    { key: 'account', label: 'Account', icon: PersonIcon, content: () => <ProfileTab session={session} /> },
    { key: 'business', label: 'Business', icon: BuildingIcon, adminsOnly: true, content: () => <BusinessTab /> },
    { key: 'brand', label: 'Brand', icon: PaletteIcon, adminsOnly: true, content: () => <BrandTab /> },
    { key: 'team', label: 'Team', icon: TeamIcon, content: () => <TeamTab session={session} admin={admin} /> },
    { key: 'replies', label: 'Quick Replies', icon: MessageIcon, content: () => <QuickRepliesTab admin={admin} /> },
    { key: 'audio', label: 'Audio', icon: SpeakerIcon, content: () => <AudioSettings /> },
    {
      key: 'ai-knowledge',
      label: 'AI Knowledge',
      icon: AiIcon,
      wide: true,
      content: () => <AiKnowledgeTab admin={admin} />,
    },
    { key: 'security', label: 'Security', icon: ShieldIcon, content: () => <SecurityTab session={session} /> },
    { key: 'system', label: 'System', icon: MonitorIcon, content: () => <SystemTab /> },
  ]
  // Tabs for admins are left out altogether for others, so neither the bar nor an address can open
  // them.
  return tabs.filter(({ adminsOnly }) => admin || !adminsOnly)
}

/** What pages that both builds share call a tab: by the practice build's section. */
const SECTIONS = new Map([
  ['practice-details', 'business'],
  ['sign-in', 'security'],
  ['sounds', 'audio'],
])

/** The settings of the line-only build. A tab that was opened stays alive while others are shown. */
export function SettingsPage(props: PageProps<'SettingsPage'>) {
  const id = useId()
  const tabs = tabsFor(props)
  const [active, setActive] = useRequestedTab()
  // For someone who isn't an admin, ?tab=brand finds no tab and shows Account. The bar and the
  // panels both go by this value, not by the requested one.
  const shown = (tabs.find(({ key }) => key === active) ?? tabs[0])?.key ?? ''
  const [visited, setVisited] = useState<readonly string[]>([])
  // Set during the render, so React renders again at once and the panel is there without an empty
  // frame. The check ends the loop: on the second pass the tab is already included.
  if (!visited.includes(shown)) setVisited([...visited, shown])

  return (
    <div className="kivo-settings-page">
      <h1 className="kivo-settings-page__title">Settings</h1>
      <div className="kivo-settings-page__tabs">
        <TabBar
          aria-label="Settings"
          items={tabs.map(({ key, label, icon: Icon }) => ({
            value: key,
            label: (
              <>
                <Icon size={14} /> {label}
              </>
            ),
          }))}
          value={shown}
          onChange={setActive}
        />
      </div>
      <div className="kivo-settings-page__body">
        {tabs
          .filter(({ key }) => visited.includes(key))
          .map(({ key, label, wide, content }) => (
            <div
              key={key}
              id={`${id}-${key}`}
              role="tabpanel"
              aria-label={label}
              data-wide={wide}
              hidden={key !== shown}
            >
              {content()}
            </div>
          ))}
      </div>
      {/* Last, so that Tab leads to the settings first. */}
      <div className="kivo-settings-page__leave">
        <Button danger size="small" icon={<LogOutIcon size={14} />} onClick={props.onLogout}>
          Sign out
        </Button>
      </div>
    </div>
  )
}

/** Every navigation that names a tab opens it, even to the same address. */
function useRequestedTab() {
  // The object itself serves as the mark of a navigation, since the router makes a new one each
  // time.
  const location = useLocation()
  const named = new URLSearchParams(location.search).get('tab')
  // Translates a shared section name, so "sounds" becomes "audio". Other names pass through
  // unchanged, and without a tab in the address this is null.
  const requested = SECTIONS.get(named ?? '') ?? named
  const [chosen, setChosen] = useState({ location, tab: requested ?? 'account' })
  // Runs only after a navigation. One that names no tab keeps the current tab open instead of
  // going back to Account.
  if (chosen.location !== location) setChosen({ location, tab: requested ?? chosen.tab })
  // A click is stored with the current location, so the address doesn't override it until the next
  // navigation. The address itself isn't changed.
  return [chosen.tab, (tab: string) => setChosen({ location, tab })] as const
}
