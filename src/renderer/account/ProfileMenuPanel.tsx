/*
 * Fills the account menu: the person's name and role, a switch that pauses their calls, two groups
 * of settings links and sign-out. Whether calls are paused is worked out from the calls and now
 * props on each render and isn't kept here. The switch and the resume link go through one action
 * on myCallsStore, and the panel stays open meanwhile so that a failure can be shown in place.
 * Links and sign-out close the menu first.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { MyCalls } from '#shared/lines/lines.ts'
import { Avatar } from '#ui/Avatar.tsx'
import { BusySwitch } from '#ui/BusySwitch.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import {
  BellIcon,
  KeyboardIcon,
  LogOutIcon,
  MoonIcon,
  PersonIcon,
  ShieldCheckIcon,
  SpeakerIcon,
} from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { myCallsStore } from './myCallsStore.ts'
import { PROFILE_COPY, PROFILE_LINKS, pausedUntil, pauseSwitchSub, roleLine, type ProfileLink } from './profileCopy.ts'

/**
 * Needs an entry for each key used in PROFILE_LINKS: a link without one would get an undefined
 * Icon, and React can't render that.
 */
const LINK_ICONS = {
  profile: PersonIcon,
  'sign-in': ShieldCheckIcon,
  notifications: BellIcon,
  sounds: SpeakerIcon,
  shortcuts: KeyboardIcon,
}

export interface ProfileMenuProps {
  userName: string
  role: string | undefined
  practiceName: string
  /**
   * False leaves out the whole pause section.
   */
  hasLine: boolean
  collapsed: boolean
  /**
   * Null also leaves out the pause section, as there is then no state for the switch to show.
   */
  calls: MyCalls | null
  onNavigate: (path: string) => void
  onSignOut: () => void
}

/**
 * Collapsed is left out because it affects the button and not the panel.
 */
interface ProfileMenuPanelProps extends Omit<ProfileMenuProps, 'collapsed'> {
  /**
   * Must be set on the element that shows the name, because the surrounding dialog takes its label
   * from that id.
   */
  nameId: string
  /** The time by which the pause is judged. */
  now: number
  /**
   * Called before navigation or sign-out, but not after pausing or resuming.
   */
  onClose: () => void
}

export function ProfileMenuPanel({
  userName,
  role,
  practiceName,
  hasLine,
  calls,
  nameId,
  now,
  onClose,
  onNavigate,
  onSignOut,
}: ProfileMenuPanelProps) {
  // Judged by the now prop, so a pause that runs out turns the switch off when the parent passes a
  // later time.
  const paused = pausedUntil(calls, now) !== null
  const who = roleLine(role, practiceName)

  // True pauses and false resumes. Sharing one action gives both controls the same busy flag: the
  // switch shows loading and the resume link is disabled while either request runs.
  const {
    run: setPaused,
    busy,
    failure,
  } = useAction((pause: boolean) => (pause ? myCallsStore.pause() : myCallsStore.resume()), {
    check: myCallsStore.refresh,
    inline: true,
  })
  // The failed direction is read from the state that remains. If calls are still paused, the
  // attempt is taken to have been a resume; if they aren't, a pause.
  const error = failure && (paused ? PROFILE_COPY.resumeFailed : PROFILE_COPY.pauseFailed)

  // Closing comes first so that the menu isn't left open over the page that go() leads to.
  function leaveBy(go: () => void) {
    onClose()
    go()
  }

  // A plain function that returns markup, not a component, so it can be called twice below without
  // React treating a new function as a new component type on each render.
  const links = (title: string, entries: ProfileLink[]) => (
    <section className="kivo-profile-menu__group">
      <h3 className="kivo-profile-menu__heading">{title}</h3>
      {entries.map(({ key, label, path }) => {
        const Icon = LINK_ICONS[key]
        return (
          <button
            key={key}
            type="button"
            className="kivo-profile-menu__link"
            onClick={() => leaveBy(() => onNavigate(path))}
          >
            <Icon size={16} />
            {label}
          </button>
        )
      })}
    </section>
  )

  // The pause section needs both a line and loaded calls. Under the switch, a paused person gets a
  // link to resume; otherwise a link to the notification settings appears, provided that
  // practiceScope is set in the config.
  return (
    <>
      <div className="kivo-profile-menu__head">
        <Avatar name={userName} size={40} />
        <div>
          <p id={nameId} className="kivo-text-strong">
            {userName}
          </p>
          {who && <p className="kivo-text-caption">{who}</p>}
        </div>
      </div>
      {hasLine && calls && (
        <section className="kivo-profile-menu__group">
          <div className="kivo-profile-menu__pause">
            <MoonIcon size={16} />
            <span className="kivo-profile-menu__pause-text">
              {PROFILE_COPY.pause}
              <span className="kivo-text-caption kivo-profile-menu__hint">{pauseSwitchSub(calls, now)}</span>
            </span>
            <BusySwitch
              size="small"
              aria-label={PROFILE_COPY.pause}
              checked={paused}
              loading={busy}
              onChange={(on) => setPaused(on)}
            />
          </div>
          <ErrorLine>{error}</ErrorLine>
          <p className="kivo-text-caption kivo-profile-menu__hint">
            {paused ? PROFILE_COPY.paused : PROFILE_COPY.notPaused}
            {paused ? (
              <LinkButton disabled={busy} onClick={() => setPaused(false)}>
                {PROFILE_COPY.resume}
              </LinkButton>
            ) : (
              kivoConfig.practiceScope && (
                <LinkButton onClick={() => leaveBy(() => onNavigate('/settings?tab=notifications'))}>
                  {PROFILE_COPY.changeLength}
                </LinkButton>
              )
            )}
          </p>
        </section>
      )}
      {links(PROFILE_COPY.you, PROFILE_LINKS.you)}
      {links(PROFILE_COPY.computer, PROFILE_LINKS.computer)}
      <section className="kivo-profile-menu__group">
        <button type="button" className="kivo-profile-menu__link" onClick={() => leaveBy(onSignOut)}>
          <LogOutIcon size={16} />
          {PROFILE_COPY.signOut}
        </button>
      </section>
    </>
  )
}
