/*
 * Draws the navigation from the routes it is given: navSections sorts them into sections, those
 * with a label become groups that fold, and the bottom section is drawn apart, above the profile
 * menu. Whether a group is open comes from three sources: the page that is open, the person's
 * stored choice and the height of the window. Entries are memoised, so the callbacks and routes
 * they get have to keep their identity. When collapsed, a group shrinks to one entry that leads to
 * its first page.
 */
import './sidebar.css'
import { Tooltip } from 'antd'
import { memo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'

import { ProfileMenu } from '#renderer/account/ProfileMenu.tsx'
import { useMyCalls } from '#renderer/account/useMyCalls.ts'
import { cx } from '#ui/cx.ts'
import { SidebarIcon } from '#ui/icons/icons.ts'
import { groupTotal } from '#ui/nav/navCounts.ts'
import { NavItem, type NavItemProps } from '#ui/nav/NavItem.tsx'
import { logoSmall } from '#ui/pictures/logos.ts'
import { useMediaQuery } from '#ui/theme/mediaQuery.ts'
import { useStableCallback } from '#ui/useStableCallback.ts'

import type { NavSigns } from './feature.ts'
import { navIcon } from './navIcon.tsx'
import { navigateTo } from './navigation.ts'
import { readNavMemory, writeNavMemory } from './navMemory.ts'
import type { NavRoute, RouteId } from './navRoutes.ts'
import { navSections, type NavGroupId } from './navSections.ts'

const NOT_ALL_READ = ', some can’t be read here yet'
/**
 * Spoken text for the dot, by route; a route that isn't listed passes none.
 */
const DOT_LABELS: { readonly [Id in RouteId]?: string } = {
  'team-chat': ', new channel messages',
  calls: NOT_ALL_READ,
  messages: NOT_ALL_READ,
}

/** Phone and Forms then start folded, so that the bottom items stay in sight. */
const useShortWindow = () => useMediaQuery('(max-height: 799px)')

interface PageItemProps extends Pick<NavItemProps, 'label' | 'count' | 'dot' | 'sub' | 'collapsed'> {
  /**
   * Picks the icon only. For a collapsed group it is the group's id, while the route is that of
   * its first page.
   */
  id: RouteId | NavGroupId
  /** Where it leads. */
  route: NavRoute
  active: boolean
  onNavigate: (route: NavRoute) => void
}

/** When another page opens, only the entries of these two pages are drawn again. */
const PageItem = memo(function PageItem({ id, route, onNavigate, ...item }: PageItemProps) {
  const icon = navIcon(id, item.active)
  return <NavItem {...item} icon={icon} dotLabel={DOT_LABELS[route.id]} onClick={() => onNavigate(route)} />
})

export interface SidebarProps {
  routes: readonly NavRoute[]
  activeId: RouteId
  counts: NonNullable<NavSigns['counts']>
  dots: NonNullable<NavSigns['dots']>
  collapsed: boolean
  onToggleCollapsed: () => void
  onNavigate: (route: NavRoute) => void
  userName: string
  practiceName: string
  role: string | undefined
  hasLine: boolean
  onSignOut: () => void
  /** Identifies the practice and the person, for storing which groups they folded. */
  userKey: string
}

export function Sidebar({
  routes,
  activeId,
  counts,
  dots,
  collapsed,
  onToggleCollapsed,
  onNavigate,
  userName,
  practiceName,
  role,
  hasLine,
  onSignOut,
  userKey,
}: SidebarProps) {
  const calls = useMyCalls({ watch: true })
  // The shell passes a new function on each draw; handing that on would defeat the memo of
  // PageItem and draw every entry again.
  const navigate = useStableCallback(onNavigate)
  const sidebar = useRef<HTMLElement>(null)
  const short = useShortWindow()
  const sections = navSections(routes)
  const isActive = (route: NavRoute) => route.id === activeId
  // The key is kept beside the choices, so that a change of person or practice can be noticed
  // during a draw. The initialiser reads the storage once, not on each draw.
  const [stored, setStored] = useState(() => ({ userKey, choices: readNavMemory(userKey) }))
  // Starts open only if the page shown at mount is in it. Unlike the other groups it isn't stored,
  // so it starts afresh with each mount.
  const [moreOpen, setMoreOpen] = useState(() => routes.some((route) => route.group === 'more' && isActive(route)))
  // Set while drawing, so React starts over before any child is drawn and nobody sees another
  // person's folds. The condition ends the loop, as the keys are equal on the second pass.
  if (stored.userKey !== userKey) setStored({ userKey, choices: readNavMemory(userKey) })

  // A stored choice wins, also when it is false, which is why this uses ?? and not ||. Without
  // one, a window 700 pixels high starts the group folded and one of 900 starts it open.
  const isOpen = (group: NavGroupId) => (group === 'more' ? moreOpen : (stored.choices[group] ?? !short))
  function setOpen(group: NavGroupId, open: boolean) {
    if (group === 'more') setMoreOpen(open)
    else setStored({ userKey, choices: writeNavMemory(userKey, { [group]: open }) })
  }

  /** The button is replaced by its counterpart, which then takes the focus. */
  function toggleCollapsed() {
    // The new layout has to be in the document before the next line looks for its button; an
    // ordinary update would still find the old one, which is about to go.
    flushSync(onToggleCollapsed)
    // Relies on the toggle being the first button in both layouts; a button placed before it would
    // get the focus instead.
    sidebar.current?.querySelector('button')?.focus()
  }

  const item = (route: NavRoute, sub = false) => (
    <PageItem
      key={route.id}
      id={route.id}
      label={route.label}
      route={route}
      count={counts[route.id]}
      dot={isActive(route) ? undefined : dots[route.id]}
      active={isActive(route)}
      sub={sub}
      collapsed={collapsed}
      onNavigate={navigate}
    />
  )

  // The tuple type promises at least one route, which the collapsed form needs for own[0].
  function group(id: NavGroupId, label: string, own: [NavRoute, ...NavRoute[]]) {
    const active = own.some(isActive)
    const total = groupTotal(own.map((route) => counts[route.id]))
    if (collapsed)
      return (
        <PageItem id={id} label={label} route={own[0]} count={total} active={active} collapsed onNavigate={navigate} />
      )
    // The group of the open page is never drawn folded. Folding it then still records the choice,
    // which shows once a page elsewhere is opened.
    const open = active || isOpen(id)
    // The total stands on the heading only while the group is folded; once open, the entries show
    // their own counts, and both together would tell the same thing twice.
    return (
      <>
        <NavItem
          label={label}
          icon={navIcon(id, active)}
          count={open ? undefined : total}
          expanded={open}
          onClick={() => setOpen(id, !open)}
        />
        {open && own.map((route) => item(route, true))}
      </>
    )
  }

  return (
    <aside ref={sidebar} className={cx('kivo-sidebar', collapsed && 'kivo-sidebar--collapsed')} aria-label="Main">
      <div className="kivo-sidebar__top">
        <img className="kivo-sidebar__logo" src={logoSmall} alt="Kivo" draggable={false} />
        {!collapsed && (
          <>
            <span className="kivo-text-cut kivo-sidebar__practice" title={practiceName || undefined}>
              {practiceName || 'Kivo'}
            </span>
            <Tooltip title="Collapse sidebar" mouseEnterDelay={0.3}>
              <button
                type="button"
                className="kivo-sidebar__fold"
                aria-label="Collapse sidebar"
                onClick={toggleCollapsed}
              >
                <SidebarIcon size={16} />
              </button>
            </Tooltip>
          </>
        )}
      </div>
      {collapsed && (
        <NavItem label="Expand sidebar" icon={<SidebarIcon size={18} />} collapsed onClick={toggleCollapsed} />
      )}
      <nav className="kivo-sidebar__pages" aria-label="Pages">
        {sections
          .filter(({ id }) => id !== 'bottom')
          .map((section) => (
            <div key={section.id} className="kivo-sidebar__section">
              {'label' in section
                ? group(section.id, section.label, section.routes)
                : section.routes.map((route) => item(route))}
            </div>
          ))}
      </nav>
      <div className="kivo-sidebar__bottom">
        {sections.find(({ id }) => id === 'bottom')?.routes.map((route) => item(route))}
        <ProfileMenu
          userName={userName}
          role={role}
          practiceName={practiceName}
          hasLine={hasLine}
          collapsed={collapsed}
          calls={calls}
          onNavigate={navigateTo}
          onSignOut={onSignOut}
        />
      </div>
    </aside>
  )
}
